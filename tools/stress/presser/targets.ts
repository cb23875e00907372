import { areaOf, FLOATING, general, LAYERS, readViews } from './areas.ts';
import { hears } from './effects.ts';

/** Ways to use a thing on the screen. */
export type Act = 'tap' | 'type' | 'menu' | 'hold' | 'hover' | 'swipe left' | 'swipe right';

/** One kind of thing, however many of it there are. */
export interface Target {
  /** The page, menu or dialog on which it stands. */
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
/** They hear the presses of what is in them. */
const LISTS = 'ul, [role^=list], [role=group], [role=radiogroup], [role=spinbutton], [role=tablist]';

/** A picker draws hundreds. */
const ALIKE = '.emoji-grid > :not(:first-child)';

export function middleOf(element: Element): { x: number; y: number } {
  const { left, top, width, height } = element.getBoundingClientRect();
  return { x: left + width / 2, y: top + height / 2 };
}

/** What a press at the element's middle meets. */
export function hitOf(element: Element): Element | null {
  const { x, y } = middleOf(element);
  return document.elementFromPoint(x, y);
}

/** What isn't in the window can be scrolled there. */
export function isReachable(element: Element): boolean {
  const hit = hitOf(element);
  if (!hit) return !document.querySelector(LAYERS);
  return element.contains(hit) || hit.contains(element) || hit.closest('label')?.control === element;
}

/** A tooltip listens to these as well, and is nothing to press. */
const hearsBeyondTooltip = (element: Element, name: string) =>
  hears(element, name) > Math.min(1, hears(element, 'mousemove'));

function isPressed(element: Element): boolean {
  // Where a slider is pressed decides what that does.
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

/** Without those of the buttons inside, and of what a swipe lays bare. What is chosen has a filled one. */
function iconsOf(element: Element): string {
  const ownerOf = (inner: Element) => inner.closest('button, [role=button], .swipe-container');
  const icons = [...element.querySelectorAll('.icon')].filter((icon) => ownerOf(icon) === ownerOf(element));
  const names = [element, ...icons].flatMap(({ classList }) => [...classList]);
  const own = names.filter((name) => name.startsWith('icon-')).map((name) => name.replace('-filled', ''));
  return [...new Set(own)].join(' ');
}

/** Rows of a list are alike; what a menu or a dialog lists is not. */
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

/** All that can be used on the screen, and the first element of each kind. */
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
