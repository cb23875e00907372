import { Messenger, type Message, type MessageName } from '../../core/bus.ts';
import { createDiv, px } from '../../core/dom/elements.ts';
import { handleEvent } from '../../core/dom/events.ts';
import { kivo } from '../../core/kivo.ts';
import { shortText } from '../../core/text/long-text.ts';
import { METRICS } from '../../core/view/metrics.ts';
import { closeOverlay, overlayActive } from '../../core/view/overlays.ts';
import { ViewUtils } from '../../core/view/view-utils.ts';
import { removeFromTop, showOnTop } from '../layers.ts';
import {
  anchorFor,
  chooseDirection,
  placeTooltip,
  setPlace,
  type Anchor,
  type Direction,
} from '../placing.ts';

const REST_MS = 500;
/** After a tap on the element, its tooltip doesn't show for this long. */
const TAP_MS = 750;
/** In pixels, between an element's edge and its tooltip when the keyboard brought it up. */
const EDGE_GAP = 8;

const closers: readonly MessageName[] = ['davava-change', 'showHidePSPCallPage', 'showInboundCallPage'];

/** A text beside the pointer once it rests on the element, or beside the element once the keyboard reaches it. */
export class Tooltip {
  readonly el: HTMLElement;
  text: string;
  /** If it isn't given, it is chosen when the tooltip first shows, and kept. */
  direction: Direction | undefined;
  disableTooltipFunc: (() => boolean) | undefined;
  width = 130;
  height: number;

  tooltipShowing = false;
  xPos = 0;
  yPos = 0;
  mouseInTooltipArea = false;
  justClicked = false;
  checkIfMouseHasMovedDelay: ReturnType<typeof setTimeout> | undefined;

  protected textClass = 'tooltip-text';
  private container: HTMLElement | undefined;
  private shown: AbortController | undefined;

  constructor(el: HTMLElement, text: string, direction?: Direction, disabled?: () => boolean, height = 25) {
    this.el = el;
    this.text = text;
    this.direction = direction;
    this.disableTooltipFunc = disabled;
    this.height = height;
    handleEvent(el, 'mouseenter', () => (this.mouseInTooltipArea = true));
    handleEvent(el, 'mousemove', (event) => this.onMove(event));
    handleEvent(el, 'mouseleave', () => {
      this.mouseInTooltipArea = false;
      this.hideTooltip();
    });
    handleEvent(el, 'tap', () => this.onTap());
    handleEvent(el, 'focusin', () => this.onFocus());
    handleEvent(el, 'focusout', () => this.hideTooltip());
  }

  /** Gives the element a tooltip. Without a mouse there is none, and this returns nothing. */
  static addTooltip(
    el: HTMLElement,
    text: string,
    direction?: Direction,
    disabled?: () => boolean,
    height?: number,
  ): Tooltip | undefined {
    return METRICS.STATIC_LAYOUT ? new Tooltip(el, text, direction, disabled, height) : undefined;
  }

  setText(text: string): void {
    this.text = text;
  }

  setDimen(width: number, height: number): void {
    this.width = width;
    this.height = height;
  }

  private onMove(event: MouseEvent): void {
    // An element around this one may have a tooltip of its own.
    event.stopPropagation();
    this.hideTooltip();
    this.mouseInTooltipArea = true;
    this.xPos = event.clientX;
    this.yPos = event.clientY;
    clearTimeout(this.checkIfMouseHasMovedDelay);
    if (this.disableTooltipFunc?.()) return;
    this.checkIfMouseHasMovedDelay = setTimeout(() => {
      if (this.mouseInTooltipArea && !this.justClicked && this.el.isConnected) this.showTooltip();
    }, REST_MS);
  }

  private onTap(): void {
    clearTimeout(this.checkIfMouseHasMovedDelay);
    this.hideTooltip();
    this.justClicked = true;
    setTimeout(() => (this.justClicked = false), TAP_MS);
  }

  private onFocus(): void {
    if (!this.el.querySelector(':focus-visible') && !this.el.matches(':focus-visible')) return;
    if (this.disableTooltipFunc?.()) return;
    const { left, right, top, bottom } = this.el.getBoundingClientRect();
    const [x, y] = [(left + right) / 2, (top + bottom) / 2];
    // The formulas keep a gap from the pointer, except to the left.
    const inwards = 20 - EDGE_GAP;
    const anchors = {
      up: [x, top + inwards],
      down: [x, bottom - inwards],
      right: [right - inwards, y],
      left: [left - EDGE_GAP, y],
    } as const;
    const direction = (this.direction ??= chooseDirection(bottom, this.height, kivo.v));
    [this.xPos, this.yPos] = anchors[direction];
    this.showTooltip();
  }

  showTooltip(): void {
    if (this.tooltipShowing) return;
    closeOverlay('tooltip');
    this.tooltipShowing = true;
    overlayActive('tooltip', true, this, true);

    this.container = createDiv(null, 'tooltip-container');
    this.container.role = 'tooltip';
    createDiv(this.container, this.textClass, shortText(this.text));
    createDiv(this.container, 'tooltip-chevron');
    this.positionTooltip(this.xPos, this.yPos);
    showOnTop(this.container, () => this.hideTooltip());

    this.shown = new AbortController();
    const { signal } = this.shown;
    handleEvent(ViewUtils.mainDiv, 'mousemove', () => this.hideTooltip(), { signal });
    Messenger.addAppMessageListener(this);
  }

  onMessage({ name }: Message): void {
    if (closers.includes(name)) this.hideTooltip();
  }

  hideTooltip(): void {
    if (this.tooltipShowing) closeOverlay('tooltip');
  }

  close(): void {
    if (!this.tooltipShowing) return;
    this.tooltipShowing = false;
    this.shown?.abort();
    Messenger.removeAppMessageListener(this);
    if (this.container) removeFromTop(this.container);
    this.container = undefined;
    overlayActive('tooltip', false, this);
  }

  positionTooltip(x: Anchor, y: Anchor): void {
    if (!this.container) return;
    const direction = (this.direction ??= chooseDirection(y, this.height, kivo.v));
    const point = { x: anchorFor(x, direction), y: anchorFor(y, direction) };
    const place = placeTooltip(point, { w: this.width, h: this.height }, direction, kivo.v);
    const [text, chevron] = this.container.children as unknown as [HTMLElement, HTMLElement];
    for (const part of [text, chevron]) part.classList.add(`tooltip-${direction}`);
    text.style.width = px(this.width - 10);
    text.style.minHeight = px(this.height - 10);
    setPlace(text, place.panel);
    setPlace(chevron, place.chevron);
  }
}

/** A tooltip as wide as its text needs; long words break. */
export class DynamicWidthTooltip extends Tooltip {
  protected override textClass = 'tooltip-text to-word-break';

  static addToolTipDynamicWidth(
    el: HTMLElement,
    text: string,
    direction?: Direction,
    disabled?: () => boolean,
    height?: number,
    width = 130,
  ): DynamicWidthTooltip | undefined {
    if (!METRICS.STATIC_LAYOUT) return undefined;
    const tooltip = new DynamicWidthTooltip(el, text, direction, disabled, height);
    tooltip.width = width;
    return tooltip;
  }
}
