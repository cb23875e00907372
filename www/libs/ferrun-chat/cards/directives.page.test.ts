import { html, render } from 'lit';
import { expect, test, vi } from 'vitest';
import { hearPresses } from '../../../app/core/input/gestures.ts';
import { changes } from '../../../app/core/input/late-press.ts';
import { startGestures } from '../../../app/core/input/recogniser.ts';
import { middleOf, swipe } from '../../../../test/fingers.ts';
import { suppressEvents } from './directives.ts';

vi.hoisted(() => vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));

test('a touch on a button that leaves the focus alone presses it once, at once, also while the page moves', async () => {
  const press = vi.fn();
  render(html`<button ${suppressEvents(press)}>Send</button>`, document.body);
  startGestures(document.body);
  hearPresses();
  const button = middleOf(document.querySelector('button')!);
  await swipe(button);
  await expect.poll(() => press.mock.calls.length).toBe(1);
  vi.advanceTimersByTime(1000);
  expect(press).toHaveBeenCalledOnce();
  // As when the connection is lost.
  changes(document.body, { isNews: true, stays: true });
  await swipe(button);
  await expect.poll(() => press.mock.calls.length).toBe(2);
});
