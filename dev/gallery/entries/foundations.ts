/*
 * Shows the design tokens and the icon set as they really are in the styles. Colours and font
 * sizes are listed here by name and turned into CSS variables, whereas the icons are read from the
 * icon table itself. A new icon therefore turns up without a change here, but a new colour or size
 * has to be added to its list.
 */
import { ce, createDiv } from '../../../www/app/core/dom/elements.ts';
import { icon, type IconName } from '../../../www/app/widgets/icon.ts';
import { icons } from '../../../www/styles/icons.ts';
import { section } from '../parts.ts';
import type { Entry } from './index.ts';

/**
 * Each key is the title of a section, and each name is a CSS variable without its dashes:
 * “go-tint” becomes var(--go-tint). A name that the styles don't define throws nothing and leaves
 * the swatch transparent.
 */
const colours = {
  'What leads': ['brand', 'action', 'action-strong', 'action-tint'],
  'Go, danger, care': ['go', 'go-tint', 'danger', 'danger-tint', 'warn', 'warn-tint'],
  'Surfaces and text': ['surface', 'surface-second', 'line', 'edge', 'text-disabled', 'text-second', 'text'],
  'People without a picture': ['avatar-1', 'avatar-2', 'avatar-3', 'avatar-4', 'avatar-5', 'avatar-6'],
  Presence: ['online', 'away', 'busy', 'offline'],
};

const sizes = ['28', '20', '16', '14', '12'];

export const foundations: Entry[] = [
  {
    name: 'colours',
    title: 'Colours and type',
    show(stage) {
      for (const [title, names] of Object.entries(colours)) {
        const row = section(stage, title);
        for (const name of names) {
          const swatch = createDiv(row, 'gallery-swatch', name);
          createDiv(swatch).style.background = `var(--${name})`;
        }
      }
      const row = section(stage, 'Type');
      row.classList.add('gallery-column');
      for (const size of sizes) {
        const line = createDiv(row, '', `${size} · Ringing Ana Þórsdóttir, 00:42:17`);
        // This sets the whole font shorthand, so a variable such as --font-16 must hold a family
        // as well as a size.
        line.style.font = `var(--font-${size})`;
      }
    },
  },
  {
    name: 'icons',
    title: 'Icons',
    show(stage) {
      const row = section(stage, 'Icons', 'They take the colour of the text around them.');
      row.classList.add('gallery-icons');
      for (const name of Object.keys(icons) as IconName[]) {
        const cell = createDiv(row);
        ce('span', icon(name), '', cell);
        cell.append(name);
      }
    },
  },
];
