import type { ClockNews, ClockOrder } from './steady-clock.ts';

// The worker behind the app's steady clock.

/** How often the worker looks at the time, and the gap from which on the machine must have slept, in ms. */
const LOOK_EVERY = 2000;
const SLEEP = 20_000;

const timers = new Map<number, ReturnType<typeof setTimeout>>();
const tell = (news: ClockNews) => postMessage(news);

addEventListener('message', ({ data: { id, ms } }: MessageEvent<ClockOrder>) => {
  clearTimeout(timers.get(id));
  // The page also cancels timers that have already run.
  if (ms === undefined) timers.delete(id);
  else timers.set(id, setTimeout(tell, ms, id));
});

let lastLook = Date.now();
setInterval(() => {
  if (Date.now() - lastLook > SLEEP) tell('woke');
  lastLook = Date.now();
}, LOOK_EVERY);
