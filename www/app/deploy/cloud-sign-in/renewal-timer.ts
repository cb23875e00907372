import { LOG } from '../../core/log.ts';
import { msSince } from '../../core/utils/waiting.ts';
import { View } from '../../core/view/view.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { WZ_TOKEN_REFRESH_INTERVAL_SEC } from './constants.ts';
import { refreshWzAuthToken } from './refresh.ts';

/** A timer of half an hour stands still while the device sleeps: the clock tells when the time has come. */
const LOOK_MS = 10_000;

/** Reasons for which no request went out: the next look tries again. */
const NOT_TRIED = ['no_network', 'too_early'];

let timer: ReturnType<typeof setInterval> | undefined;

/** Renews the token in so many seconds, or sooner, and then again and again. */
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
