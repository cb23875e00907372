import { build } from '../../core/build.ts';
import { on } from '../../core/bus.ts';
import { addClass, ce, createDiv, px } from '../../core/dom/elements.ts';
import { handleClick, handleEvent } from '../../core/dom/events.ts';
import type { GestureEvent } from '../../core/input/gestures.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { METRICS } from '../../core/view/metrics.ts';
import { tryCall } from '../../core/namespace.ts';
import { closeOverlay, overlayActive } from '../../core/view/overlays.ts';
import { onReshape } from '../../core/view/reshape.ts';
import { alt } from '../../core/tracing/usage-metrics.ts';
import { longerTap } from '../../core/input/long-press.ts';
import { Chooser } from '../dialogs/chooser.ts';
import { iconElement, type Icon } from '../icon.ts';
import { giveKeysTo, removeFromTop, showOnTop } from '../layers.ts';
import { contextMenuMaxWidth, placeContextMenu, setPlace, type Point } from '../placing.ts';

/** An entry of a context menu. Without a function it is a gap. */
export interface ContextAction {
  /** One of `CustomContextMenuOptions`. */
  optionType?: string;
  label?: string;
  fn?: () => void;
  icon?: Icon;
  disabled?: boolean;
}

const TAG = 'CustomContextMenu';

/**
 * The menu that a row opens at the pointer: first the ways to reach people, and below a line the actions on the item
 * itself. A row keeps its menu and reuses it.
 */
export class CustomContextMenu {
  communicationActionFunctions: readonly ContextAction[] = [];
  contextualActionFunctions: readonly ContextAction[] = [];
  /** The kind of element that opened the menu, as usage metrics call it. */
  spawnedBy = '';
  closed = true;

  /** Lies under the menu over the whole window, and hears what is pressed beside it. */
  readonly menuBlocker = createDiv(null, 'contextmenu-blocker');
  readonly menuContainer = createDiv(this.menuBlocker, 'custom-context-menu unselectabletext');
  communicationActionMenu: Chooser<ContextAction> | undefined;
  contextualActionMenu: Chooser<ContextAction> | undefined;
  private shown: AbortController | undefined;

  constructor() {
    this.menuContainer.tabIndex = -1;
    handleEvent(this.menuBlocker, 'keydown', (event) => this.onKey(event), { capture: true });
    // Where there are no context-menu events, rows open their menus upon a "contextTrigger".
    if (METRICS.STATIC_LAYOUT || build.android) this.hearRightClicks();
    else
      longerTap(this.menuBlocker, (event) => this.passOn('contextTrigger', pointOf(event as GestureEvent)));
    handleClick(this.menuBlocker, ({ target }) => target === this.menuBlocker && this.close());
  }

  private hearRightClicks(): void {
    handleEvent(this.menuBlocker, 'contextmenu', (event) => {
      event.preventDefault();
      if (event.target === this.menuBlocker) this.passOn('contextmenu', pointOf(event));
    });
    // A mouse closes the menu at once. This event doesn't come for the second click of the double click that opens it.
    handleEvent(this.menuBlocker, 'mousedown', ({ target, button }) => {
      if (target === this.menuBlocker && button === 0) this.close();
    });
  }

  /** Closes the menu and hands the event to what lies below, which opens a menu of its own. */
  private passOn(name: string, { x, y }: Point): void {
    this.close();
    const event = new MouseEvent(name, { bubbles: true, cancelable: true, clientX: x, clientY: y });
    document.elementFromPoint(x, y)?.dispatchEvent(event);
  }

  setUpContextMenu(
    communicationActions: readonly ContextAction[] = [],
    contextualActions: readonly ContextAction[] = [],
    spawnedBy = this.spawnedBy,
  ): void {
    this.communicationActionFunctions = communicationActions;
    this.contextualActionFunctions = contextualActions;
    this.spawnedBy = spawnedBy;
    this.communicationActionMenu = this.makeMenu(communicationActions);
    this.contextualActionMenu = this.makeMenu(contextualActions);
    const lists = [this.communicationActionMenu, this.contextualActionMenu].flatMap((menu) => menu?.el ?? []);
    const focused = this.rows.find((row) => row === document.activeElement)?.textContent;
    this.menuContainer.replaceChildren(...lists);
    lists[1]?.before(createDiv(null, 'horizontal-separator'));
    // An open menu may be drawn anew, as its page changes: the focus stays on the same entry.
    this.rows.find(({ textContent }) => textContent === focused)?.focus({ preventScroll: true });
  }

  private get rows(): HTMLElement[] {
    return [...this.menuContainer.querySelectorAll<HTMLElement>('[tabindex][role="menuitem"]')];
  }

  private makeMenu(actions: readonly ContextAction[]): Chooser<ContextAction> | undefined {
    if (actions.length === 0) return undefined;
    const list = ce('ul', 'context-menu');
    list.role = 'menu';
    const menu = new Chooser(list, [...actions]);
    menu.alwaysSelect = true;
    menu.itemRenderFunc = drawRow;
    menu.selectHandler = (index) => this.select(menu.list[index]);
    menu.fill('custom-context-item');
    return menu;
  }

  private select(action: ContextAction | undefined): void {
    if (!action?.fn || action.disabled) return;
    tryCall(action.fn);
    this.close();
    const codes: Partial<Record<string, number>> = alt.dynchoice.ContextMenuSelection;
    const code = codes[this.spawnedBy];
    if (code !== undefined && action.optionType) kivo.logDynChoice(code, action.optionType);
  }

  /** Opens at the pointer, or at the row that the keyboard came from. */
  show(event: MouseEvent | GestureEvent): void {
    LOG.d(TAG, 'show -> Showing context menu');
    this.close();
    const point = pointOf(event);
    // A mouse press takes the focus ring off other elements. Fields always have one, so they say nothing.
    const isByKeyboard = document.activeElement?.matches(
      ':focus-visible:not(input, textarea, [contenteditable])',
    );
    closeOverlay('quicklaunch');
    closeOverlay(TAG);
    this.closed = false;
    overlayActive(TAG, true, this, true);
    this.shown = new AbortController();
    const close = () => this.close();
    on('showPageComplete', close, this.shown.signal);
    onReshape(close, this.shown.signal);

    this.menuContainer.style.maxWidth = px(contextMenuMaxWidth(kivo.v));
    showOnTop(this.menuBlocker, () => this.close());
    const rows = this.communicationActionFunctions.length + this.contextualActionFunctions.length;
    const { offsetHeight = 0 } = this.menuContainer.querySelector<HTMLElement>('.custom-context-item') ?? {};
    const size = { w: this.menuContainer.offsetWidth, h: rows * offsetHeight };
    setPlace(this.menuContainer, placeContextMenu(point, size, kivo.v));
    giveKeysTo(this.menuBlocker, this.menuContainer);
    if (isByKeyboard) this.rows[0]?.focus();
  }

  close(): void {
    if (this.closed) return;
    LOG.d(TAG, 'close -> Closing context menu');
    this.closed = true;
    this.shown?.abort();
    removeFromTop(this.menuBlocker);
    overlayActive(TAG, false, this);
  }

  /** Moves the focus with the arrow keys, through both groups as through one. */
  private onKey(event: KeyboardEvent): void {
    const { rows } = this;
    const place = rows.indexOf(document.activeElement as HTMLElement);
    const next = { ArrowDown: place + 1, ArrowUp: Math.max(place, 0) - 1, Home: 0, End: -1 }[event.key];
    if (event.key !== 'Escape' && event.key !== 'Tab' && next === undefined) return;
    event.preventDefault();
    event.stopPropagation();
    if (next === undefined) this.close();
    else rows.at(next % rows.length)?.focus();
  }
}

/** The point where the menu opens. A long press has none on the event itself, only on its gesture. */
function pointOf(event: MouseEvent | GestureEvent): Point {
  if ('gesture' in event && !('pageX' in event)) return event.gesture.center;
  const { clientX: x, clientY: y } = event as MouseEvent;
  return { x, y };
}

function drawRow(row: HTMLElement, { label = '', icon, fn, disabled }: ContextAction): void {
  if (!fn) {
    addClass(row, 'empty-list-item');
    row.removeAttribute('tabindex');
    return;
  }
  if (icon) {
    addClass(row, 'item-with-icon');
    row.append(iconElement(icon));
  }
  ce('span', 'width-constrained-1-h', label, row);
  if (!disabled) return;
  addClass(row, 'disabled-item');
  row.ariaDisabled = 'true';
}
