import type { ClockNews, ClockOrder } from './steady-clock.ts';

// The worker behind the app's steady clock.

/** In ms: how often it looks at the time, and from which gap on the machine has slept. */
const LOOK_EVERY = 2000;
const SLEEP = 20_000;

const timers = new Map<number, ReturnType<typeof setTimeout>>();
const tell = (news: ClockNews) => postMessage(news);

addEventListener('message', ({ data: { id, ms } }: MessageEvent<ClockOrder>) => {
  clearTimeout(timers.get(id));
  // The page calls off also a timer that has run.
  if (ms === undefined) timers.delete(id);
  else timers.set(id, setTimeout(tell, ms, id));
});

let lastLook = Date.now();
setInterval(() => {
  if (Date.now() - lastLook > SLEEP) tell('woke');
  lastLook = Date.now();
}, LOOK_EVERY);
