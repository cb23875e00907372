import { addClass, ce, createDiv } from '../../core/dom/elements.ts';
import { icon, iconElement, type Icon } from '../icon.ts';

/** A row of a pop-up list. */
export interface PopupItem {
  label?: string;
  secondaryLabel?: string;
  icon?: Icon;
  /** The current choice. */
  selected?: boolean;
  /** A heading between the rows. */
  titleItem?: boolean;
  customClass?: string;
  /** If this is given, even as false, choosing the row closes the pop-up. */
  disabled?: boolean;
  closeOnSelect?: boolean;
  func?: () => void;
  /** Opens beside the row when the mouse comes to it. */
  subMenuOptions?: readonly SubmenuItem[];
  /** The width of the whole pop-up. Only the first row's counts. */
  width?: number;
}

export interface SubmenuItem {
  label: string;
  inUse?: boolean;
  disabled?: boolean;
  func?: () => void;
}

export function hasSubmenu({ subMenuOptions, disabled }: PopupItem): boolean {
  return Boolean(subMenuOptions?.length) && !disabled;
}

export function drawPopupRow(row: HTMLElement, item: PopupItem): void {
  const { label = '', secondaryLabel, selected, titleItem, disabled, customClass = '' } = item;
  if (item.icon) row.append(iconElement(item.icon));
  const texts = createDiv(row, 'item-texts');
  createDiv(texts, 'item-label width-constrained-1-h', label);
  if (secondaryLabel) createDiv(texts, 'secondaryLabel width-constrained-1-h', secondaryLabel);
  if (selected) {
    addClass(row, 'selectable selected');
    ce('span', `item-selected-icon ${icon('check')}`, '', row);
  }
  if (hasSubmenu(item)) {
    ce('span', `chevron ${icon('chevron-right')}`, '', row);
    row.ariaHasPopup = 'menu';
  }
  addClass(row, secondaryLabel ? 'with-secondaryLabel' : 'without-secondaryLabel');
  addClass(row, item.icon ? 'with-icon' : 'without-icon');
  if (!item.icon && !hasSubmenu(item)) addClass(row, 'no-icons');
  addClass(row, customClass);

  if (titleItem) {
    addClass(row, 'titleItem');
    row.role = 'presentation';
    row.removeAttribute('tabindex');
  } else if (disabled) {
    addClass(row, 'disabled');
    row.ariaDisabled = 'true';
  }
}

export function drawSubmenuRow(row: HTMLElement, { label, inUse, disabled }: SubmenuItem): void {
  createDiv(row, 'item-label width-constrained-1-h', label);
  addClass(row, 'without-secondaryLabel no-icons');
  if (inUse) {
    addClass(row, 'inUse');
    ce('span', `inUseCheckMark ${icon('check')}`, '', row);
  }
  if (disabled) {
    addClass(row, 'disabled');
    row.ariaDisabled = 'true';
  }
}
