import { addClass, removeClass } from '../../core/dom/elements.ts';
import { handleEvent } from '../../core/dom/events.ts';
import { dropTarget } from '../../shortcuts/order.ts';
import type { Editing } from './editing.ts';
import { placeOf, type Grid } from './grid.ts';
import type { Tile } from './tile.ts';

/** In pixels: a press that slips less is a tap. */
const SLIP = 10;

/** Lets tiles be dragged: with a mouse at any time, with a finger while the bar is edited. */
export function installDrag(grid: Grid, editing: Editing, scroller: HTMLElement, signal: AbortSignal): void {
  let drag: Drag | undefined;
  handleEvent(grid.list, 'pointerdown', (event) => {
    const tile = grid.tileOf(event.target);
    const mayBegin =
      editing.mode === 'editing' || (editing.mode === 'viewing' && event.pointerType === 'mouse');
    if (drag || !tile || tile.isFixed || !mayBegin || event.button !== 0) return;
    drag = new Drag(grid, editing, scroller, tile, event);
  });
  const own = (act: (event: PointerEvent) => void) => (event: PointerEvent) => {
    if (drag?.pointerId === event.pointerId) act(event);
  };
  const end = own(() => {
    drag!.drop();
    drag = undefined;
  });
  handleEvent(
    window,
    'pointermove',
    own((event) => drag!.move(event)),
    { signal },
  );
  handleEvent(window, 'pointerup', end, { signal });
  handleEvent(window, 'pointercancel', end, { signal });
}

class Drag {
  readonly pointerId: number;
  private readonly grid: Grid;
  private readonly editing: Editing;
  private readonly scroller: HTMLElement;
  private readonly tile: Tile;
  private readonly start: PointerEvent;
  /** The point at which the tile is held. */
  private readonly grip: { x: number; y: number };
  private state: 'pressed' | 'dragged' | 'over' = 'pressed';

  constructor(grid: Grid, editing: Editing, scroller: HTMLElement, tile: Tile, start: PointerEvent) {
    this.pointerId = start.pointerId;
    this.grid = grid;
    this.editing = editing;
    this.scroller = scroller;
    this.tile = tile;
    this.start = start;
    const { left, top } = tile.element.getBoundingClientRect();
    this.grip = { x: start.clientX - left, y: start.clientY - top };
  }

  move(event: PointerEvent): void {
    const distance = Math.hypot(event.clientX - this.start.clientX, event.clientY - this.start.clientY);
    if (this.state === 'pressed' && distance > SLIP) this.lift();
    if (this.state !== 'dragged') return;
    // Another device has changed the shortcuts.
    if (this.editing.mode !== 'editing') return this.drop();
    this.scrollAlong(event.clientY - this.grip.y);
    const area = this.grid.element.getBoundingClientRect();
    const [x, y] = [event.clientX - area.left, event.clientY - area.top];
    this.makeWay(x, y, event.pointerType === 'touch');
    const home = placeOf(this.tile.element);
    this.tile.element.style.translate = `${x - this.grip.x - home.x}px ${y - this.grip.y - home.y}px`;
  }

  private lift(): void {
    this.state = this.editing.beginDrag(this.tile) ? 'dragged' : 'over';
    if (this.state === 'dragged') addClass(this.tile.element, 'being-dragged');
  }

  private scrollAlong(top: number): void {
    const { scroller, grid, tile } = this;
    const area = scroller.getBoundingClientRect();
    const beyond = Math.max(0, top + tile.element.offsetHeight - area.bottom) + Math.min(0, top - area.top);
    // The area's own scroll height would grow with the dragged tile.
    const end = Math.max(0, grid.element.offsetHeight - scroller.clientHeight);
    if (beyond !== 0) scroller.scrollTop = Math.min(scroller.scrollTop + beyond, end);
  }

  private makeWay(x: number, y: number, isFinger: boolean): void {
    const { tiles } = this.grid;
    const loose = tiles.filter(({ isFixed }) => !isFixed);
    const over = loose.find(({ element: { offsetLeft, offsetTop, offsetWidth, offsetHeight } }) => {
      return x > offsetLeft && x < offsetLeft + offsetWidth && y > offsetTop && y < offsetTop + offsetHeight;
    });
    if (!over) return;
    const across = (x - over.element.offsetLeft) / over.element.offsetWidth;
    const target = dropTarget(loose.indexOf(this.tile), loose.indexOf(over), across, isFinger);
    this.editing.move(this.tile, loose[target]!);
  }

  drop(): void {
    this.state = 'over';
    removeClass(this.tile.element, 'being-dragged');
    this.tile.element.style.translate = '';
  }
}
