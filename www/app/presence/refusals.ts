import { LOG } from '../core/log.ts';
import { drop, isWatched, tell } from './subscriptions.ts';

/** The server may refuse somebody in passing: it is asked again after so many ms, and so often. */
const PAUSE = 5000;
const MOST_RETRIES = 5;
/** Then they are shown as unknown, and asked for ever more rarely: what the server asks may be away for longer. In ms. */
const LONGEST_PAUSE = 300_000;

interface Refusal {
  retries: number;
  isPending: boolean;
}

const refusals = new Map<string, Refusal>();

/** The server doesn't tell of somebody. */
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

/** The server tells of somebody again. */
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
