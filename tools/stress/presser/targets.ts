import { areaOf, FLOATING, general, LAYERS, readViews } from './areas.ts';
import { hears } from './effects.ts';

/** The ways to use an element. */
export type Act = 'tap' | 'type' | 'menu' | 'hold' | 'hover' | 'swipe left' | 'swipe right';

/** A kind of element, however many of them there are. */
export interface Target {
  /** The page, menu or dialog to which it belongs. */
  area: string;
  what: string;
  act: Act;
}

export const idOf = ({ area, what, act }: Target): string => `${area} > ${act} ${what}`;

const roles =
  'button link tab option switch checkbox radio slider menuitem menuitemcheckbox menuitemradio'.split(' ');
const CONTROLS = [
  'button, a[href], input, textarea, select, summary, [contenteditable=true]',
  ...roles.map((role) => `[role=${role}]`),
].join();
const FIELDS =
  'input:not([type=checkbox], [type=radio], [type=file], [type=range], [type=button], [type=submit]), textarea, [contenteditable=true]';
/** Containers that listen to presses on the elements inside them. */
const LISTS = 'ul, [role^=list], [role=group], [role=radiogroup], [role=spinbutton], [role=tablist]';

/** A picker has hundreds of these. */
const ALIKE = '.emoji-grid > :not(:first-child)';

export function middleOf(element: Element): { x: number; y: number } {
  const { left, top, width, height } = element.getBoundingClientRect();
  return { x: left + width / 2, y: top + height / 2 };
}

/** The element that a press on this element's middle would hit. */
export function hitOf(element: Element): Element | null {
  const { x, y } = middleOf(element);
  return document.elementFromPoint(x, y);
}

/** Whether the element can be pressed, after scrolling if necessary. */
export function isReachable(element: Element): boolean {
  const hit = hitOf(element);
  if (!hit) return !document.querySelector(LAYERS);
  return element.contains(hit) || hit.contains(element) || hit.closest('label')?.control === element;
}

/** Tooltips listen to these events too, but are nothing to press. */
const hearsBeyondTooltip = (element: Element, name: string) =>
  hears(element, name) > Math.min(1, hears(element, 'mousemove'));

function isPressed(element: Element): boolean {
  // Sliders are left out: their effect depends on where they are pressed.
  if (element.matches(CONTROLS)) return !element.matches('[type=range], [role=slider]');
  const hearsPresses = hearsBeyondTooltip(element, 'tap') || hears(element, 'click');
  return Boolean(hearsPresses) && !element.matches(LISTS) && !element.querySelector(CONTROLS);
}

function actsOf(element: Element): Act[] {
  const isField = element.matches(FIELDS);
  const ways: Record<Act, unknown> = {
    type: isField,
    tap: !isField && isPressed(element),
    menu: !isField && !element.matches(LAYERS) && hears(element, 'contextmenu'),
    hold: hears(element, 'hold'),
    hover: hears(element, 'pointerenter') || hearsBeyondTooltip(element, 'mouseenter'),
    'swipe left': hears(element, 'dragxstart'),
    'swipe right': hears(element, 'dragxstart'),
  };
  return (Object.keys(ways) as Act[]).filter((act) => ways[act]);
}

function labelOf(element: HTMLElement): string {
  const titles = element.getAttribute('aria-labelledby')?.split(' ') ?? [];
  const texts = [
    element.ariaLabel,
    titles.map((id) => document.getElementById(id)?.textContent).join(' '),
    (element as HTMLInputElement).labels?.[0]?.textContent,
    element.innerText,
    element.title,
    element.getAttribute('placeholder'),
    element.className,
  ];
  return general(texts.find((text) => text?.trim()) ?? '');
}

/**
 * The element's icons, without those of buttons inside and of actions behind a swipe. Chosen elements have filled
 * icons.
 */
function iconsOf(element: Element): string {
  const ownerOf = (inner: Element) => inner.closest('button, [role=button], .swipe-container');
  const icons = [...element.querySelectorAll('.icon')].filter((icon) => ownerOf(icon) === ownerOf(element));
  const names = [element, ...icons].flatMap(({ classList }) => [...classList]);
  const own = names.filter((name) => name.startsWith('icon-')).map((name) => name.replace('-filled', ''));
  return [...new Set(own)].join(' ');
}

/** Whether the element is a row in a list. Those count as one kind; the entries of a menu or a dialog don't. */
const isRow = (element: Element) =>
  element.matches('[role=option]') && (element.matches('.contact-row') || !element.closest(FLOATING));

function describe(element: HTMLElement): string {
  const role = element.role ?? element.tagName.toLowerCase();
  if (isRow(element)) return `row ${iconsOf(element)}`;
  if (!element.matches(CONTROLS) || element.querySelector(CONTROLS))
    return `${role}.${element.classList[0]?.replace(/\d/, '#')}`;
  const row = element.parentElement?.closest('[role=option]');
  return `${role} ${labelOf(element)} ${iconsOf(element)}${row && isRow(row) ? ' of a row' : ''}`;
}

/** All targets on the screen, with the first element of each kind. */
export function findTargets(): Map<string, { target: Target; element: HTMLElement }> {
  readViews();
  const found = new Map<string, { target: Target; element: HTMLElement }>();
  for (const element of document.body.querySelectorAll<HTMLElement>('*')) {
    const acts = element.matches(ALIKE) ? [] : actsOf(element);
    const isOff = () => element.matches(':disabled, [aria-disabled=true]') || element.closest('[inert]');
    if (!acts.length || isOff() || !element.checkVisibility({ visibilityProperty: true })) continue;
    if (!element.getClientRects().length || !isReachable(element)) continue;
    const place = { area: areaOf(element), what: describe(element).trim() };
    for (const act of acts) {
      const target = { ...place, act };
      if (!found.has(idOf(target))) found.set(idOf(target), { target, element });
    }
  }
  return found;
}
