import { LOG } from '../core/log.ts';
import { nullFunc } from '../core/namespace.ts';
import { stringifyError } from '../core/utils/records.ts';
import { isMinServer } from '../server/settings/versions/compare.ts';
import { msSince } from '../core/utils/waiting.ts';
import { isMarker, TAG, type ShortcutEntry, type ShortcutValue } from './entry.ts';
import { keystore } from './keystore.ts';
import { besidePinned, closingGaps, inOrder, makingRoom } from './order.ts';
import { publish, state } from './state.ts';

/** In ms: how long after its deletion a key isn't deleted again. */
const LOCKOUT = 300_000;

const usesServer = () => state.home === 'keystore';

/** The writes of one change. What the server has taken of them shows at once, and together. */
async function change<Result>(writes: () => Promise<Result>): Promise<Result> {
  const before = state.list;
  state.isEditor = true;
  state.writing++;
  try {
    return await writes();
  } finally {
    state.writing--;
    state.written++;
    if (state.list !== before) publish();
  }
}

/** Waits for all writes, also when one fails. */
async function all<Result>(writes: readonly Promise<Result>[]): Promise<Result[]> {
  await Promise.allSettled(writes);
  return Promise.all(writes);
}

function logFailure(error: unknown): undefined {
  LOG.e(TAG, `A shortcut was not written: ${stringifyError(error)}`);
}

/**
 * The time in ms with a random fraction, like the keys of all clients. A text, as a number has too few digits for both.
 */
function newKey(): string {
  const fraction = String(crypto.getRandomValues(new Uint32Array(1))[0]);
  return `${Date.now()}.${fraction}${usesServer() ? '_shortcut' : ''}`;
}

async function post(value: ShortcutValue, key = newKey()): Promise<ShortcutEntry> {
  const entry = { key, value };
  if (usesServer()) await keystore.post(entry);
  state.list = [...state.list.filter((other) => other.key !== key), entry];
  return entry;
}

function isLockedOut(key: string): boolean {
  const isLocked = msSince(state.deletionTimes.get(key) ?? -Infinity) <= LOCKOUT;
  if (isLocked) LOG.i(TAG, `deleteShortcut(${key}) deletion lockout - shortcut was already deleted`);
  return isLocked;
}

async function remove({ key }: ShortcutEntry): Promise<unknown> {
  if (!key || isLockedOut(key)) return undefined;
  state.deletionTimes.set(key, Date.now());
  LOG.i(TAG, `deleteShortcut(${key})`);
  try {
    const answer = usesServer() ? await keystore.delete(key) : true;
    if (!answer) throw new Error(`The server has kept ${key}`);
    state.list = state.list.filter((entry) => entry.key !== key);
    return answer;
  } catch (error) {
    state.deletionTimes.delete(key);
    throw error;
  }
}

/** The last update of each entry, by key. */
const updates = new Map<string, Promise<unknown>>();

function update(entry: ShortcutEntry): Promise<ShortcutEntry | undefined> {
  const written = write(entry);
  updates.set(entry.key, written);
  return written;
}

/** Gives an entry its new place. A name that is still on its way to the server is stored first, and stays. */
async function move({ key, value: { index } }: ShortcutEntry): Promise<void> {
  await updates.get(key)?.catch(nullFunc);
  const entry = state.list.find((other) => other.key === key);
  if (entry) await update({ ...entry, value: { ...entry.value, index } });
}

async function write(entry: ShortcutEntry): Promise<ShortcutEntry | undefined> {
  if (usesServer() && !isMinServer('9.3')) return replace(entry);
  const putAgain = (error: unknown) => {
    logFailure(error);
    return keystore.put(entry);
  };
  if (usesServer()) await keystore.put(entry).catch(putAgain);
  const { key, value } = entry;
  state.list = state.list.map((other) => (other.key === key ? { ...other, value } : other));
  return entry;
}

/**
 * Replaces an entry on older servers, which can't change one. The new one is added first, so that a failure loses
 * nothing. A locked entry stays as it is: the old one couldn't be deleted, and there would be two.
 */
async function replace(entry: ShortcutEntry): Promise<ShortcutEntry | undefined> {
  const isLocked = state.list.some(({ key, editable }) => key === entry.key && editable === false);
  if (isLocked || isLockedOut(entry.key)) return undefined;
  const posted = await post(entry.value);
  await remove(entry);
  return { ...posted, editable: entry.editable };
}

export function saveShortcut(value: ShortcutValue, _a?: unknown, _b?: unknown, key?: string) {
  return change(() => post(value, key));
}

/** Stores new values: at the end, or with `insert` at the place of the first. Gives the work for each. */
export function saveShortcuts(values: readonly ShortcutValue[], insert = false): Promise<ShortcutEntry>[] {
  if (values.length === 0) return [];
  const next = inOrder(state.list).length;
  const wanted = values.map(({ index }, place) => index ?? next + place);
  const places = besidePinned(wanted, state.list);
  const placed = values.map((value, turn) => ({ ...value, index: places[turn]! }));
  const pushed = insert ? makingRoom(state.list, places) : [];
  let posts: Promise<ShortcutEntry>[] = [];
  const saved = change(async () => {
    posts = placed.map((value) => post(value));
    await Promise.allSettled(posts);
    await all(posts).then(() => all(pushed.map(move)));
  }).catch(logFailure);
  return posts.map((posting) => saved.then(() => posting));
}

/** Gives the entry as it was written, and nothing when it wasn't. */
export function updateShortcut(key: string, value: ShortcutValue, editable?: boolean) {
  return change(() => update({ key, value, editable })).catch(logFailure);
}

/** Takes an entry, or a tile's pair of entries. A failure is only logged. */
export function deleteShortcut(which: ShortcutEntry | { updated: ShortcutEntry }): Promise<unknown> {
  return change(() => remove('updated' in which ? which.updated : which)).catch(logFailure);
}

/** Says whether none of them was refused. A failure is only logged. */
export async function deleteShortcutsAndUpdateIndices(entries: readonly ShortcutEntry[]): Promise<boolean> {
  let areGone = true;
  const refused = (error: unknown) => {
    areGone = false;
    logFailure(error);
  };
  await change(async () => {
    await Promise.all(entries.map((entry) => remove(entry).catch(refused)));
    const gone = entries.filter(({ key }) => !state.list.some((other) => other.key === key));
    await all(closingGaps(state.list, gone).map(move));
  }).catch(logFailure);
  return areGone;
}

export function deleteAllShortcuts(): void {
  for (const entry of state.list) void deleteShortcut(entry);
}

/** Writes what the user has rearranged, and tells whether the server took all of it. */
export async function saveArrangement(
  changed: readonly ShortcutEntry[],
  removed: readonly ShortcutEntry[],
): Promise<boolean> {
  try {
    await change(() => all<unknown>([...changed.map(update), ...removed.map(remove)]));
    return true;
  } catch (error) {
    logFailure(error);
    return false;
  }
}

/** Makes every index the entry's place. Gives the updates that this takes. */
export function ensureCorrectIndices(): Promise<unknown>[] {
  state.list = state.list.filter((entry) => !isMarker(entry));
  return inOrder(state.list).flatMap((entry, index) => {
    const { key, value, editable } = entry;
    if ('key' in value) void deleteShortcut(entry);
    if ('key' in value || (value.index === index && value.version !== undefined)) return [];
    return [updateShortcut(key, { ...value, index, version: value.version ?? 1 }, editable)];
  });
}
