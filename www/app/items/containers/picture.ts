import { Locale } from '../../core/locale.ts';
import type { imageBlock } from '../person/image-block.ts';
import { iconElement, type Icon } from '../../widgets/icon.ts';
import type { BaseContentInterface } from '../base.ts';
import type { ItemImage } from '../records.ts';

/** The latest request for each block. A picture that comes after a newer request is of somebody else. */
const awaited = new WeakMap<imageBlock, object>();

/** Shows the initials until there is a photo, and nothing of the person whom the block has shown before. */
export function showInitials(block: imageBlock, content: BaseContentInterface): void {
  awaited.delete(block);
  block.setInitialsBackgroundColor(content.getBackgroundColor() ?? '');
  const initials = content.getInitials();
  if (initials) block.setInitialsText(initials);
  else block.initials.replaceChildren(iconElement('person'));
  block.setImage('');
}

/** Shows the content's picture. While that is loading, what is there stays. */
export async function showPicture(block: imageBlock, content: BaseContentInterface): Promise<void> {
  const request = {};
  awaited.set(block, request);
  const show = (picture: ItemImage) => {
    if (awaited.get(block) !== request) return;
    if (content.imageWithBackgroundColor() && typeof picture === 'string' && picture.includes('/')) {
      block.setImageWithBackgroundColor(picture, content.getBackgroundColor() ?? '');
    } else draw(block, picture);
  };
  show(await content.getImageUrl(null, false, show, content.isConferenceHeader() ?? false));
}

function draw(block: imageBlock, picture: ItemImage): void {
  if (!picture) block.setImage('');
  else if (typeof picture === 'string') drawAddress(block, picture);
  else if ('spinner' in picture) block.setImage('', null, true);
  else block.setImage(picture.dataUrl, null, false, Locale.S.ProfilePhoto);
}

/** Shows a photo, or an icon in place of the initials. Neither has a text, as the one beside it says the same. */
function drawAddress(block: imageBlock, picture: string): void {
  if (picture.includes('/')) {
    block.setImage(picture);
    block.img.alt = '';
  } else {
    block.initials.replaceChildren(iconElement(picture as Icon));
    block.setImage('');
  }
}
