import { LOG } from '../core/log.ts';
import { isSameAddress } from '../core/utils/names.ts';
import { WSP } from '../server/socket/index.ts';
import { USER } from '../server/user/index.ts';
import { known, loginOf, type Watchable } from './known.ts';
import { isShown, paint } from './paint.ts';
import { LIMIT, whoGivesWay } from './watch-limit.ts';
import { showAsUnknown } from './unknown.ts';
import { Watchers } from './watchers.ts';
import { msSince } from '../core/utils/waiting.ts';

const TAG = 'PresenceModel';

/** Whoever the server says nothing about for so long, in ms, is asked for again. */
const PATIENCE = 500;

/** In ms. The login and the late start both tell the server everything; once is enough. */
const RESTART_PAUSE = 1000;

interface Question {
  time: number;
  isAnswered: boolean;
}

const watchers = new Watchers();
/** Where observers show their people. */
const places = new Map<string, WeakRef<Element>>();
/** What the server was last asked about everybody who is watched: the longest ago comes first. */
const asked = new Map<string, Question>();
let isStarted = false;
let restartedAt = -Infinity;

export function isWatched(login: string, observer?: string): boolean {
  return observer ? watchers.of(observer).has(login) : watchers.has(login);
}

/**
 * The observer shows these people from now on, and no others unless it keeps the old ones. When there are too many,
 * those give way first whose root is not on the screen.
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
  // A record that came after its subscription had ended says how somebody was.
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

/** The observer no longer shows these people, or nobody at all. Without an observer, nobody shows them any longer. */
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

/** Somebody's record has come. Answers whether it is the first since the server was asked for it. */
export function takeAnswer(login: string): boolean {
  const question = asked.get(login);
  if (!question || question.isAnswered) return false;
  return (question.isAnswered = true);
}

/** Takes back the question for people of whom the server doesn't tell. Who shows them shows them as unknown. */
export function drop(logins: readonly string[]): void {
  showAsUnknown(logins);
  tell([], logins);
}

/** Tells the server whom the user sees from now on, and whom no longer. */
export function tell(added: readonly string[], dropped: readonly string[], isEverybody = false): void {
  if (!added.length && !dropped.length && !isEverybody) return;
  for (const login of added) {
    // Whoever is asked for again goes to the end.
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

/** Sends a change of who is watched. Without a link nothing is sent, as the next one begins with everybody. */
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

/** Tells the server everybody whom the user sees. A new link, which knows nobody, has to be told in any case. */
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

/** Lets the server be asked from now on, and begins with everybody. */
export function startSubscriptions(): Promise<void> {
  isStarted = true;
  return restartPresences();
}
