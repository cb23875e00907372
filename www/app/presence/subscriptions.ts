import { LOG } from '../core/log.ts';
import { isSameAddress } from '../core/text/names.ts';
import { WSP } from '../server/socket/index.ts';
import { USER } from '../server/user/index.ts';
import { known, loginOf, type Watchable } from './known.ts';
import { isShown, paint } from './paint.ts';
import { LIMIT, whoGivesWay } from './watch-limit.ts';
import { showAsUnknown } from './unknown.ts';
import { Watchers } from './watchers.ts';
import { msSince } from '../core/utils/waiting.ts';

const TAG = 'PresenceModel';

/** Without a record after this many ms, somebody is subscribed again by the next list that shows them. */
const PATIENCE = 500;

/** Shortest time between two full subscriptions, in ms: the login and the late start both ask for one. */
const RESTART_PAUSE = 1000;

interface Question {
  time: number;
  isAnswered: boolean;
}

const watchers = new Watchers();
/** The element in which each observer shows its people. */
const places = new Map<string, WeakRef<Element>>();
/** The last request for each subscribed login, the oldest first. */
const asked = new Map<string, Question>();
let isStarted = false;
let restartedAt = -Infinity;

export function isWatched(login: string, observer?: string): boolean {
  return observer ? watchers.of(observer).has(login) : watchers.has(login);
}

/**
 * Replaces the people whom the observer shows, or adds to them with `keepOld`. Above the server's limit, people whose
 * root isn't on the screen are dropped first.
 */
export async function replacePresence(
  observer: string,
  people: readonly Watchable[],
  root?: Element | null,
  keepOld = false,
): Promise<void> {
  if (!observer || !people?.length) {
    LOG.w('Presence', `replacePresence() missing parameters: ${observer}, ${people}`);
    throw new Error('Nobody to be watched, or by nobody');
  }
  const logins = people.map(loginOf).filter(Boolean);
  LOG.d('Presence', () => `replacePresence(${observer}, ${logins})`);
  if (root) places.set(observer, new WeakRef(root));
  const wanted = new Set([...logins, ...(keepOld ? watchers.of(observer) : [])]);
  const unknown = logins.filter((login) => !known.has(login) && !isJustAsked(login));
  // Other records may be stale, as they arrived after the subscription had ended.
  const live = [...wanted].filter((login) => asked.has(login));
  const { added, dropped } = watchers.replace(observer, wanted);
  if (logins.length)
    paint(
      live.flatMap((login) => known.get(login) ?? []),
      root,
    );
  tell([...new Set([...added, ...unknown])], dropped);
}

function isJustAsked(login: string): boolean {
  return msSince(asked.get(login)?.time ?? 0) <= PATIENCE;
}

/**
 * Removes these people from the observer, or all if none are given. Without an observer, removes them from every one.
 */
export async function releasePresences(
  observer?: string | null,
  people: readonly Watchable[] = [],
): Promise<void> {
  if (!observer && !people.length) {
    LOG.w('Presence', 'releasePresences() missing parameters');
    throw new Error('Nobody to be released');
  }
  const logins = people.length ? people.map(loginOf) : [...watchers.of(observer!)];
  LOG.d('Presence', () => `releasePresences(${observer}, ${logins})`);
  tell([], watchers.release(logins, observer));
}

/** The login under which the person is watched. The server may write it in another case. */
export function watchedAs(id: string): string {
  return asked.has(id) ? id : ([...asked.keys()].find((login) => isSameAddress(login, id)) ?? id);
}

/** Marks a request as answered. Returns whether this is the first record since the request. */
export function takeAnswer(login: string): boolean {
  const question = asked.get(login);
  if (!question || question.isAnswered) return false;
  return (question.isAnswered = true);
}

/** Unsubscribes people whom the server refuses, and shows them as unknown. */
export function drop(logins: readonly string[]): void {
  showAsUnknown(logins);
  tell([], logins);
}

/** Subscribes and unsubscribes people. */
export function tell(added: readonly string[], dropped: readonly string[], isEverybody = false): void {
  if (!added.length && !dropped.length && !isEverybody) return;
  for (const login of added) {
    // Deleted first, so that the login moves to the end.
    asked.delete(login);
    asked.set(login, { time: Date.now(), isAnswered: false });
  }
  forget(dropped);
  if (!isStarted) {
    LOG.d(TAG, 'sendPresenceMessage() delayed until the app fully started');
    throw new Error('The start will tell the server');
  }
  if (asked.size > LIMIT) makeRoom(new Set(added));
  send(added, dropped, isEverybody);
}

function makeRoom(added: ReadonlySet<string>): void {
  const excess = asked.size - LIMIT;
  LOG.d(TAG, `Too many presence subscriptions (${asked.size}) - cleaning up old subscriptions`);
  const others = [...asked.keys()].filter((login) => !added.has(login) && login !== USER.contact?.login);
  const shown = [...places].filter(([, place]) => isShown(place.deref())).map(([observer]) => observer);
  const isSeen = (login: string) => shown.some((observer) => isWatched(login, observer));
  const leaving = whoGivesWay(others, excess, isSeen);
  if (leaving.length < excess) {
    const effect = `Not able to drop enough presence subscriptions to stay below limit of ${LIMIT}`;
    LOG.w(TAG, `${effect}, expect issues!`);
  }
  if (!leaving.length) return;
  showAsUnknown(leaving.filter(isSeen));
  const dropped = watchers.release(leaving);
  forget(dropped);
  send([], dropped, false);
}

function forget(logins: readonly string[]): void {
  for (const login of logins) {
    asked.delete(login);
    known.delete(login);
  }
}

/** Sends the change. Without a link nothing is sent, as the next session subscribes everybody again. */
function send(added: readonly string[], dropped: readonly string[], isEverybody: boolean): void {
  if (!WSP.isLoggedIn()) return;
  LOG.d(TAG, () => `pres additions(${added.length}): ${added}`);
  LOG.d(TAG, () => `pres deletions(${dropped.length}): ${dropped}`);
  const subscribe = (id: string) => ({ id, context: '', details: isSameAddress(id, USER.account.sipUserID) });
  WSP.sendServiceMessage('pres', 'setupDynamicPresence', {
    watcher: USER.getUserLogin(),
    increment: !isEverybody,
    addSubscriptions: { subscriptions: added.map(subscribe) },
    removeSubscriptions: { subscriptions: dropped.map(subscribe) },
  });
}

/** Subscribes everybody again. A new session always needs this, as it starts without subscriptions. */
export async function restartPresences(isNewLink = false): Promise<void> {
  const obstacle = findObstacle();
  if (obstacle) {
    LOG.w('App', obstacle);
    throw new Error(obstacle);
  }
  if (!isNewLink && msSince(restartedAt) < RESTART_PAUSE) throw new Error('The server has just been told');
  LOG.d('Presence', 'restartPresences()');
  if (isStarted && WSP.isLoggedIn()) restartedAt = Date.now();
  tell([...asked.keys()], [], true);
}

function findObstacle(): string | undefined {
  if (!USER.getUserLogin()) {
    return 'Unable to subscribe for presence as USER contact details is not yet populated';
  }
  if (USER.isChatEnabled() || USER.isTelephonyPresenceEnabled()) return undefined;
  return 'Cannot subscribe for presence as chat and telephony is disabled for user';
}

/** Allows subscriptions from now on, and sends all that have been collected. */
export function startSubscriptions(): Promise<void> {
  isStarted = true;
  return restartPresences();
}
