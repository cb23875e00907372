import { ce, createDiv, setClass } from '../../core/dom/elements.ts';
import { nullFunc } from '../../core/namespace.ts';
import { shortText } from '../../core/text/long-text.ts';
import { setContactColor } from '../../core/text/names.ts';
import { NEW_INVITE } from '../../meet/channels/constants.ts';
import { pictureAddress } from '../../meet/service/picture-address.ts';
import { makeCross } from '../../widgets/row-button.ts';
import type { BaseContentInterface } from '../base.ts';
import { imageBlock } from '../person/image-block.ts';
import type { ItemOptions } from '../records.ts';

type Content = BaseContentInterface & { getParticipantName(): string };

/** Somebody in a channel or a meeting. The row never changes: its page makes another. */
export class StreamMeetParticipantContainer {
  readonly contentObject: Content;
  /** Whether they are to be invited, where the content offers the choice. */
  includeUserCheckbox: HTMLInputElement | undefined;
  private readonly options: ItemOptions;

  constructor(content: Content, options: ItemOptions = {}) {
    this.contentObject = content;
    this.options = options;
  }

  createUI(element: HTMLElement): void {
    const { contentObject: content, options } = this;
    const hasCheckBox = content.requiresCheckBox();
    // A label passes a tap on to the first control in it, and that must never be the cross.
    const row = ce(hasCheckBox ? 'label' : 'div', 'participant-row', '', element);
    const name = shortText(content.getParticipantName());
    this.addPicture(row, name);
    ce('span', 'line-name', name, row);
    const status = String(content.getStatus() ?? '');
    if (status) {
      const label = options.statusMap?.[status] ?? options.typeMap?.[content.getType() ?? ''];
      ce('span', 'participant-type', label ?? '', row);
    }
    if (hasCheckBox) {
      this.includeUserCheckbox = Object.assign(ce('input', '', '', row), { type: 'checkbox', checked: true });
    }
    const isNew = status === NEW_INVITE && options.editMode;
    if (isNew || content.requiresDeleteButton(options.editMode, options.userChannelObj))
      this.addDeleteBtn(row, name);
    setClass(row, 'active-speaker', content.requiresSpeakerBadge());
  }

  deleteContact(): void {
    this.options.deleteContactCallback?.(this.contentObject.getContent());
  }

  private addPicture(row: HTMLElement, name: string): void {
    const place = createDiv(row, 'participant-picture');
    place.ariaHidden = 'true';
    const block = new imageBlock(place);
    block.img.loading = 'lazy';
    block.setInitialsText([...name][0]?.toUpperCase());
    block.setInitialsBackgroundColor(this.contentObject.getBackgroundColor() ?? setContactColor(name));
    block.setImage('');
    this.contentObject.getParticipantImage()?.then((picture) => {
      if (typeof picture === 'string') block.setImage(pictureAddress(picture));
      else if (picture && 'dataUrl' in picture) block.setImage(picture.dataUrl);
    }, nullFunc);
  }

  private addDeleteBtn(row: HTMLElement, name: string): void {
    makeCross(ce('button', 'header-btn', '', row), name, () => this.deleteContact());
  }
}
