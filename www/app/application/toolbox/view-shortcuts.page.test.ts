import { expect, test } from 'vitest';
import { setPropertiesList } from './view-shortcuts.ts';

test('styles that were changed together go back together', () => {
  const [list, row] = [document.createElement('div'), document.createElement('div')];
  list.style.cssText = 'width: 10px; overflow-x: hidden;';
  const restore = setPropertiesList(
    list,
    'width',
    '20px',
    list,
    'overflow-x',
    null,
    row,
    'zIndex',
    '2',
    list,
    'width',
    '30px',
  );
  expect([list.style.cssText, row.style.cssText]).toEqual(['width: 30px;', 'z-index: 2;']);
  restore();
  expect([list.style.width, list.style.overflowX, row.style.cssText]).toEqual(['10px', 'hidden', '']);
});
