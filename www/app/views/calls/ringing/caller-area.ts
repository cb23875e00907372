import type { CallV2 } from '../../../calls/model/call.ts';
import { ce, createDiv, setClass } from '../../../core/dom/elements.ts';
import { hideUntilKnown, holdBack } from '../../../core/dom/pixels.ts';
import { IS_DESKTOP_CLIENT } from '../../../core/platform.ts';
import { setContactColor } from '../../../core/text/names.ts';
import { imageBlock } from '../../../items/person/image-block.ts';
import { iconElement } from '../../../widgets/icon.ts';
import { nameBy } from '../../../widgets/layers.ts';
import { DeviceLine } from '../parts/device-line.ts';
import type { Caller } from './caller.ts';
import { CallerPhoto } from '../parts/caller-photo.ts';

/** The picture, name and number of whoever calls or is called. */
export class CallerArea {
  private readonly device: DeviceLine;
  private readonly heading: HTMLElement;
  private readonly avatar: imageBlock;
  private readonly backdrop: HTMLImageElement;
  private readonly texts: Record<'name' | 'number' | 'group', HTMLElement>;
  private readonly photo = new CallerPhoto((photo) => this.showPhoto(photo));

  /** The dialog is named by this area, so that screen readers say who calls. */
  constructor(area: HTMLElement, backdrop: HTMLImageElement, dialog: HTMLElement) {
    this.backdrop = backdrop;
    holdBack(backdrop, () => (backdrop.hidden = true));
    this.device = new DeviceLine(area);
    this.heading = ce('h2', 'inbound-heading', '', area);
    this.avatar = new imageBlock(createDiv(area, 'inbound-avatar'));
    const who = createDiv(area, 'inbound-who');
    this.texts = {
      name: ce('p', 'inbound-name', '', who),
      number: ce('p', 'inbound-number numbers', '', who),
      group: ce('p', 'inbound-group', '', who),
    };
    this.texts.name.dir = 'auto';
    nameBy(dialog, this.heading, who);
  }

  show(call: CallV2, caller: Caller, heading: string): void {
    this.device.show(call);
    this.heading.textContent = heading;
    for (const part of ['name', 'number', 'group'] as const) this.texts[part].textContent = caller[part];

    const { avatar } = this;
    const { contact, initials } = caller;
    avatar.setInitialsBackgroundColor(contact ? setContactColor(contact.id) : '');
    avatar.initials.replaceChildren(initials || iconElement('person'));
    setClass(avatar.initials, 'anon-icon', !initials);
    this.photo.follow(contact);
  }

  private showPhoto(photo: string | null): void {
    this.avatar.setImage(photo);
    this.backdrop.hidden = !photo || IS_DESKTOP_CLIENT;
    if (!photo) return;
    this.backdrop.src = photo;
    hideUntilKnown(this.backdrop);
  }
}
