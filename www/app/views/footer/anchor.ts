/** The width of all the footer's pop-ups, in pixels. */
export const POPUP_W = 300;

/** Where a pop-up's arrow points: at the button's icon. */
export function anchorOf(button: Element): [x: number, y: number] {
  const { left, top } = button.getBoundingClientRect();
  return [left + 16, top + 5];
}
