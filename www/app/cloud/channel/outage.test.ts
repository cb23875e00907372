import { afterEach, expect, test, vi } from 'vitest';
import { on } from '../../core/bus.ts';
import { kivo } from '../../core/kivo.ts';
import { roof } from '../../core/roof.ts';
import { cloud } from '../state.ts';
import { Outage } from './outage.ts';

afterEach(() => void vi.useRealTimers());

test.each([
  [10_000, 0],
  [20_000, 1],
])('after %i ms without changes, the user hears of their return %i times', (lasted, times) => {
  vi.useFakeTimers();
  Object.assign(kivo, { app: {} });
  Object.assign(cloud, { enabledFlag: true });
  Object.assign(roof, { WZ_CHAT_VIEW: { setReloadConversationInput: () => {} } });
  const tell = vi.fn();
  on('showChatUpdateOnNetwork', tell);
  const outage = new Outage();
  outage.begin();
  vi.advanceTimersByTime(lasted);
  outage.end(true);
  expect(tell).toHaveBeenCalledTimes(times);
});
