import { expect, test } from 'vitest';
import { cdp } from 'vitest/browser';
import { holdBack, hideUntilKnown } from './pixels.ts';

/** A row whose picture is far below what is in view, so that the browser never begins to load it. */
function rowOutOfView(): WeakRef<Element> {
  const row = document.createElement('div');
  row.style.paddingTop = '100000px';
  const picture = document.createElement('img');
  picture.loading = 'lazy';
  row.append(picture);
  document.body.append(row);
  holdBack(picture);
  picture.src = '/none.png';
  hideUntilKnown(picture);
  row.remove();
  return new WeakRef(row);
}

test('a picture that was never in view doesn’t keep its removed row in memory', async () => {
  const row = rowOutOfView();
  const collect = () => cdp().send('HeapProfiler.collectGarbage');
  await expect.poll(() => collect().then(() => row.deref())).toBeUndefined();
});
