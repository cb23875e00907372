import { handleClick, handleEvent } from '../../core/dom/events.ts';
import { IS_DESKTOP_CLIENT } from '../../core/platform.ts';
import { longerTap } from '../../core/input/long-press.ts';
import type { Editing } from './editing.ts';
import type { Grid } from './grid.ts';
import type { Tile } from './tile.ts';

/** What taps, long presses and keys do to a tile. */
export function installInput(grid: Grid, editing: Editing): void {
  const press = (tile: Tile) =>
    editing.mode === 'editing' ? editing.rename(tile) : tile.container?.onSelect();
  handleClick(grid.list, ({ target }) => {
    const tile = grid.tileOf(target);
    if (tile && (target as Element).closest('.sc-delete')) editing.remove(tile);
    else if (tile) press(tile);
  });
  handleEvent(grid.list, 'keydown', (event) => {
    const tile = grid.tileOf(event.target);
    const action = tile && (editKey(event, tile, grid, editing) ?? viewKey(event, tile, grid, press));
    if (!action) return;
    event.preventDefault();
    event.stopPropagation();
    action();
  });
  handleEvent(grid.list, 'contextmenu', (event) => {
    const tile = grid.tileOf(event.target);
    // Only the menu key's event comes to the tile itself. A pointer's comes to something in it.
    if (IS_DESKTOP_CLIENT && event.target === tile?.element) tile.container?.openContextMenu(event);
    if (IS_DESKTOP_CLIENT) return;
    event.preventDefault();
    event.stopPropagation();
    editing.begin();
  });
  if (!IS_DESKTOP_CLIENT) longerTap(grid.list, () => editing.begin());
}

type Action = (() => void) | undefined;

function viewKey({ key }: KeyboardEvent, tile: Tile, grid: Grid, press: (tile: Tile) => void): Action {
  if (key === 'Enter' || key === ' ') return () => press(tile);
  const next = grid.neighbour(tile, key);
  return next && (() => next.element.focus());
}

function editKey({ key, altKey }: KeyboardEvent, tile: Tile, grid: Grid, editing: Editing): Action {
  if (editing.mode !== 'editing') return undefined;
  if (key === 'Delete' || key === 'Backspace') {
    const next = [grid.neighbour(tile, 'ArrowRight'), grid.neighbour(tile, 'ArrowLeft')];
    return () => {
      if (!tile.isLocked) next.find((other) => other !== tile)?.element.focus();
      editing.remove(tile);
    };
  }
  const loose = grid.visible.filter(({ isFixed }) => !isFixed);
  const to = altKey ? grid.neighbour(tile, key, loose) : undefined;
  return to && (() => editing.move(tile, to));
}
