/*
 * Shows the picture of a person with its presence mark, in the states, sizes and kinds that the
 * block can take. The first two sections run through the same table of presences and differ only
 * in what the person can be reached by. The last section changes one thing at a time: the size, a
 * group, an image. Each picture is made by one helper and then altered by its caller.
 */
import { createDiv } from '../../../www/app/core/dom/elements.ts';
import { setContactColor } from '../../../www/app/core/text/names.ts';
import { imageBlock } from '../../../www/app/items/person/image-block.ts';
import { section } from '../parts.ts';
import type { Entry } from './index.ts';

const everything = { availability: ['AvailableCall', 'AvailableIM'] };
const onlyCalls = { availability: ['AvailableCall'] };

/** What people may be doing, the freest first. */
const marks = {
  Available: { telephonyState: 'idle', imState: 'idle' },
  Away: { telephonyState: 'idle', imState: 'away' },
  'In a meeting': { telephonyState: 'idle', imState: 'idle', calendarAdv: '2' },
  'In a call': { telephonyState: 'offhook', imState: 'idle' },
  'It rings': { telephonyState: 'ringing', imState: 'idle' },
  'Do not disturb': { telephonyState: 'dnd' },
  'Out of office': { telephonyState: 'idle', imState: 'idle', calendarAdv: '4' },
  'Out, in a call': { telephonyState: 'offhook', imState: 'idle', calendarAdv: '4' },
  Offline: { telephonyState: 'offline' },
  Unknown: { telephonyState: 'parked' },
};

/**
 * Makes a block with a coloured ground, initials and an empty image, and returns it so that the
 * caller can set a presence or another image. The id only picks the colour.
 */
function picture(parent: HTMLElement, initials: string, id: number): imageBlock {
  const block = new imageBlock(parent, { requiresStatusBlock: true });
  block.setInitialsBackgroundColor(setContactColor(id));
  block.setInitialsText(initials);
  block.setImage('');
  return block;
}

export const people: Entry[] = [
  {
    name: 'people',
    title: 'People',
    show(stage) {
      for (const [title, availabilities] of [
        ['Can be called and written to', everything],
        ['Can only be called', onlyCalls],
      ] as const) {
        const row = section(stage, title);
        // The outer entries call adds a running index to each name and presence. It serves as the
        // colour id, so “Available” gets 0 and “Unknown” 9, and a state has the same colour in
        // both sections.
        for (const [index, [name, presence]] of Object.entries(marks).entries()) {
          const cell = createDiv(row, 'gallery-person');
          // Spreads into a new object, which leaves the shared table unchanged for the next
          // section.
          picture(cell, 'AR', index).setPresStatus({ ...presence, availabilities });
          createDiv(cell, '', name);
        }
      }

      const sizes = section(stage, 'Sizes and kinds');
      for (const size of ['--avatar-small', '--avatar', '--avatar-large']) {
        const cell = createDiv(sizes);
        // Set on the cell, from which the picture inside inherits it.
        cell.style.setProperty('--picture', `var(${size})`);
        picture(cell, 'EÞ', 5).setPresStatus({ ...marks.Available, availabilities: everything });
      }
      picture(sizes, '', 3).setGroupContact();
      picture(sizes, '', 3).setImage('', null, true);
      const photo = picture(sizes, '', 3);
      photo.setImage(drawPhoto());
      photo.setPresStatus({ ...marks.Away, availabilities: everything });
      picture(sizes, 'XY', 4).setImage('missing.jpg');
    },
  },
];

/**
 * Paints a square of 96 pixels with a gradient from corner to corner and returns it as a data URL,
 * so the photo needs neither a file nor a request.
 */
function drawPhoto(): string {
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = 96;
  const context = canvas.getContext('2d')!;
  const light = context.createLinearGradient(0, 0, 96, 96);
  light.addColorStop(0, '#f7b267');
  light.addColorStop(1, '#5c4b8a');
  context.fillStyle = light;
  context.fillRect(0, 0, 96, 96);
  return canvas.toDataURL();
}
