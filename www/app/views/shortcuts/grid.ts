import { ce, createDiv } from '../../core/dom/elements.ts';
import { handleEvent } from '../../core/dom/events.ts';
import { Locale } from '../../core/locale.ts';
import { getStyle } from '../../core/dom/page.ts';
import type { Tile } from './tile.ts';

/** The tiles in whole columns. They slide to new places, and are one stop of the Tab key. */
export class Grid {
  /** The element from which the tiles' places are measured. */
  readonly element: HTMLElement;
  readonly list: HTMLElement;
  tiles: readonly Tile[] = [];
  private stop: Tile | undefined;
  /** The tile that had the focus last. */
  private visited: Tile | undefined;

  constructor(parent: HTMLElement) {
    this.element = createDiv(parent, 'sc-grid');
    this.list = ce('ul', 'fav-list vorlpresence', '', this.element);
    this.list.role = 'listbox';
    this.list.ariaLabel = Locale.S.Shortcuts;
    handleEvent(this.list, 'focusin', ({ target }) => {
      this.visited = this.tileOf(target);
      this.setStop(this.visited);
    });
  }

  get visible(): Tile[] {
    return this.tiles.filter(({ container }) => container);
  }

  tileOf(target: EventTarget | null): Tile | undefined {
    return this.tiles.find(({ element }) => element.contains(target as Node));
  }

  /** Shows the tiles. The one that is held stays in the page, as removing it would end the focus or the touch. */
  show(tiles: readonly Tile[], held = this.tileOf(document.activeElement)): void {
    const before = new Map(this.visible.map(({ element }) => [element, placeOf(element)]));
    for (const tile of this.tiles) if (!tiles.includes(tile)) tile.element.remove();
    this.tiles = tiles;
    this.arrange(
      tiles.map(({ element }) => element),
      held && tiles.includes(held) ? tiles.indexOf(held) : 0,
    );
    const { visible } = this;
    this.setStop(visible.find((tile) => tile === this.visited) ?? visible[0]);
    this.slideFrom(before);
  }

  /**
   * Puts the elements in order around the one that stays. Only those with another neighbour are moved: the others
   * aren't laid out again.
   */
  private arrange(elements: readonly HTMLElement[], staying: number): void {
    const fixed = elements[staying];
    if (!fixed) return;
    if (fixed.parentElement !== this.list) this.list.prepend(fixed);
    elements.slice(0, staying).reduceRight((next, element) => {
      if (next.previousElementSibling !== element) next.before(element);
      return element;
    }, fixed);
    elements.slice(staying + 1).reduce((previous, element) => {
      if (previous.nextElementSibling !== element) previous.after(element);
      return element;
    }, fixed);
  }

  private slideFrom(before: ReadonlyMap<HTMLElement, { x: number; y: number }>): void {
    const timing = { duration: durationOf(getStyle(this.element, '--open')), easing: 'ease-out' };
    const moves = this.visible.map(({ element }) => ({ element, to: placeOf(element) }));
    for (const { element, to } of moves) {
      const from = before.get(element);
      if (!from) element.animate({ opacity: [0, 1], scale: [0.9, 1] }, timing);
      else if ((from.x !== to.x || from.y !== to.y) && !element.matches('.being-dragged')) {
        element.animate({ translate: [`${from.x - to.x}px ${from.y - to.y}px`, '0 0'] }, timing);
      }
    }
  }

  private setStop(tile: Tile | undefined): void {
    if (this.stop) this.stop.element.tabIndex = -1;
    this.stop = tile;
    if (tile) tile.element.tabIndex = 0;
  }

  private get columns(): number {
    return getStyle(this.element, 'grid-template-columns').split(' ').length;
  }

  /** The height that all tiles need, in pixels. */
  get height(): number {
    return this.visible.length > 0 ? this.element.offsetHeight : 0;
  }

  /** The tile to which a key leads; none for a key that is no arrow. */
  neighbour(tile: Tile, key: string, among = this.visible): Tile | undefined {
    const { columns } = this;
    const place = among.indexOf(tile);
    const next = {
      ArrowLeft: place - 1,
      ArrowRight: place + 1,
      ArrowUp: place - columns,
      ArrowDown: place + columns,
      Home: 0,
      End: among.length - 1,
    }[key];
    return next === undefined ? undefined : (among[next] ?? tile);
  }
}

/** Where an element lies, whatever movement it is in the middle of. */
export function placeOf({ offsetLeft: x, offsetTop: y }: HTMLElement): { x: number; y: number } {
  return { x, y };
}

/** A time in ms. The build may write it in seconds. */
function durationOf(time: string): number {
  return (parseFloat(time) || 0) * (time.trim().endsWith('ms') ? 1 : 1000);
}
