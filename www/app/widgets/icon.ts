import { ce } from '../core/dom/elements.ts';
import type { IconName } from '../../styles/icons.ts';

export type { IconName };

/** One of the app's icons, or the address of a picture. */
export type Icon = IconName | `${string}/${string}`;

/** The classes of an element that shows the icon in the colour of the text around it. */
export function icon(name: IconName): string {
  return `icon icon-${name}`;
}

/** An icon as decoration, which screen readers pass over: the text beside it says what it means. */
export function iconElement(which: Icon): HTMLElement {
  if (!which.includes('/')) return ce('span', icon(which as IconName));
  const picture = ce('img', 'icon-picture');
  picture.src = which;
  picture.alt = '';
  return picture;
}
