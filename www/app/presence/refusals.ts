import { LOG } from '../core/log.ts';
import { drop, isWatched, tell } from './subscriptions.ts';

/** Delay in ms and number of quick retries after the server has refused a subscription. */
const PAUSE = 5000;
const MOST_RETRIES = 5;
/** After the quick retries, people show as unknown, and the delay grows up to this many ms. */
const LONGEST_PAUSE = 300_000;

interface Refusal {
  retries: number;
  isPending: boolean;
}

const refusals = new Map<string, Refusal>();

/** The server has refused or ended somebody's subscription. */
export function onRefusal(login: string): void {
  if (!isWatched(login)) return;
  const refusal = refusals.get(login) ?? { retries: 0, isPending: false };
  refusals.set(login, refusal);
  if (refusal.isPending) return;
  const isLasting = refusal.retries >= MOST_RETRIES;
  if (isLasting) {
    LOG.w('PresenceModel', `Too many failed server messages. Asking more rarely for: ${login}`);
    drop([login]);
  }
  refusal.isPending = true;
  const pause = isLasting ? Math.min(PAUSE * 2 ** (refusal.retries - 2), LONGEST_PAUSE) : PAUSE;
  setTimeout(() => retry(login, refusal), pause);
}

/** Somebody's presence has arrived again. */
export function forgetRefusal(login: string): void {
  refusals.delete(login);
}

function retry(login: string, refusal: Refusal): void {
  if (refusals.get(login) !== refusal) return;
  refusal.isPending = false;
  if (!isWatched(login)) return;
  LOG.d('PresenceModel', `Shouldn't drop ${login}, asking again`);
  refusal.retries++;
  tell([login], []);
}
