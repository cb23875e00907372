import type { IconName } from '../../../styles/icons.ts';

export type { IconName };

/** The classes of an element that shows the icon in the colour of the text around it. */
export function icon(name: IconName): string {
  return `icon icon-${name}`;
}
