import { LOG } from '../../core/log.ts';
import { msSince } from '../../core/utils/waiting.ts';
import { View } from '../../core/view/view.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { WZ_TOKEN_REFRESH_INTERVAL_SEC } from './constants.ts';
import { refreshWzAuthToken } from './refresh.ts';

/** The interval at which the clock is checked, as timers stand still while the device sleeps. */
const LOOK_MS = 10_000;

/** Reasons for which no request was sent: the next check tries again. */
const NOT_TRIED = ['no_network', 'too_early'];

let timer: ReturnType<typeof setInterval> | undefined;

/** Renews the token after this many seconds, but at the latest after the usual interval, and from then on regularly. */
export function startRenewal({ seconds }: { seconds: number }): void {
  stopRenewal();
  if (!SETTINGS.isWZAuthEnable()) return LOG.e('AUTH', 'Without a cloud account there is no token to renew');
  let last = { time: Date.now(), wait: Math.min(WZ_TOKEN_REFRESH_INTERVAL_SEC, seconds) * 1000 };
  timer = setInterval(() => {
    if (msSince(last.time) < last.wait) return;
    if (reloginRequired()) return stopRenewal();
    const before = last;
    last = { time: Date.now(), wait: WZ_TOKEN_REFRESH_INTERVAL_SEC * 1000 };
    refreshWzAuthToken().catch((reason) => {
      LOG.i('AUTH', `The token was not renewed: ${reason}`);
      if (NOT_TRIED.includes(reason)) last = before;
    });
  }, LOOK_MS);
}

export function stopRenewal(): void {
  clearInterval(timer);
}

/** Whether the login page is open, or no page is yet. */
export function reloginRequired(): boolean {
  const { topView } = View;
  return !topView || topView.name === 'deployu';
}
