import { post, send } from '../core/bus.ts';
import { kivo } from '../core/kivo.ts';
import { LOG } from '../core/log.ts';
import { settings } from '../core/settings/tree.ts';
import { holdoff } from '../core/utils/holdoff.ts';
import { stringifyError } from '../core/utils/records.ts';
import { isMinServer } from '../server/settings/versions/compare.ts';
import { answerTo } from '../server/ahead.ts';
import { askAgain } from '../server/ask-again.ts';
import { SETTINGS } from '../server/settings/index.ts';
import { DATASTORE } from '../store/datastore.ts';
import {
  MARKER,
  pinnedIndex,
  readEntry,
  TAG,
  unpacked,
  type ShortcutEntry,
  type ShortcutValue,
} from './entry.ts';
import { keystore } from './keystore.ts';
import { publish, state } from './state.ts';
import { saveShortcuts } from './writes.ts';

/** Debounce time in ms: each tile that was moved brings a notification of its own. */
const RELOAD_DELAY = 1200;

let loads = 0;

const reload = new holdoff(followServer);

async function followServer(): Promise<void> {
  try {
    await load();
  } catch (error) {
    LOG.e(TAG, `Loading the shortcuts failed: ${stringifyError(error)}`);
    askAgain(followServer, error);
    // The bar waits for this load.
    send('redisplayShortcuts');
  }
}

export async function load(
  _start?: boolean,
  fromCache = false,
): Promise<readonly ShortcutEntry[] | undefined> {
  const { launchedWithoutServer } = kivo.app;
  state.home = launchedWithoutServer || isMinServer('7.2.0') ? 'keystore' : 'settings';
  if (fromCache || launchedWithoutServer) await loadFromDevice();
  else if (state.home === 'keystore') await loadFromServer();
  else {
    state.list = oldList().flatMap((record) => readEntry(record) ?? []);
    markSyncDone();
    return undefined;
  }
  return state.list;
}

async function loadFromDevice(): Promise<void> {
  const before = state.list;
  const kept = await DATASTORE.getShortcuts();
  // An empty cache doesn't mean that the user has no shortcuts: the device may be new.
  if (kept.length === 0 && !kivo.app.launchedWithoutServer) return;
  // The server may have been faster.
  if (state.list === before) take(shortcutsAmong(kept).map(unpacked));
}

async function loadFromServer(): Promise<void> {
  const [turn, written] = [++loads, state.written];
  const received = await answerTo(keystore.read);
  if (turn !== loads) return;
  // The answer may be older than what this client has written meanwhile.
  if (state.isSyncDone && (state.writing > 0 || state.written !== written)) return reload.delay(RELOAD_DELAY);
  const entries = shortcutsAmong(received);
  if (isMinServer('9.3')) adoptIndices(entries).catch(logFailure);
  take(entries);
  moveIn(received.length === 0).catch(logFailure);
}

function logFailure(error: unknown): void {
  LOG.e(TAG, `Writing to the keystore failed: ${stringifyError(error)}`);
}

/** The keystore holds other things as well. */
const isShortcut = (key: string) => key.includes('shortcut');

function shortcutsAmong(received: readonly unknown[]): ShortcutEntry[] {
  const isWanted = (entry: unknown) => {
    const key = String((entry as { key?: unknown } | null)?.key);
    return isShortcut(key) && !state.deletedKeys.has(key);
  };
  return received.filter(isWanted).flatMap((entry) => readEntry(entry) ?? []);
}

function take(entries: ShortcutEntry[]): void {
  state.list = entries;
  state.isEditor = false;
  markSyncDone();
  publish();
}

function markSyncDone(): void {
  state.isSyncDone = true;
  post('shortcuts', { type: 'syncdone' });
}

/** The administrator's places win, and are written into the values for clients that know only those. */
async function adoptIndices(entries: readonly ShortcutEntry[]): Promise<void> {
  const adopted = entries.filter((entry) => (pinnedIndex(entry) ?? entry.value.index) !== entry.value.index);
  if (adopted.length === 0) return;
  for (const entry of adopted) entry.value.index = pinnedIndex(entry);
  await (isMinServer('9.3.0.11') ? keystore.putAll(adopted) : Promise.all(adopted.map(keystore.put)));
}

const oldList = (): unknown[] => (Array.isArray(settings.shortcuts) ? settings.shortcuts : []);

let isMoving = false;

/**
 * Marks a new keystore, and migrates the shortcuts of the settings file to it. Those that fail are retried at the next
 * load.
 */
async function moveIn(isEmpty: boolean): Promise<void> {
  if (isMoving) return;
  isMoving = true;
  try {
    if (isEmpty) {
      state.isEditor = true;
      await keystore.post({ key: 'local_shortcut', value: { type: MARKER } }, 'WriteShortcuts');
    }
    const records = oldList();
    if (records.length === 0) return;
    const values = records.map((record) => (readEntry(record)?.value ?? record) as ShortcutValue);
    const posts = await Promise.allSettled(saveShortcuts(values));
    settings.shortcuts = records.filter((_record, place) => posts[place]!.status === 'rejected');
    await SETTINGS.save();
  } finally {
    isMoving = false;
  }
}

/** The server tells of a change in the keystore. */
export function onKeystoreChange(key: string): void {
  if (!isShortcut(key)) return;
  LOG.d(TAG, `The keystore's entry ${key} has changed`);
  send('saving', { isEditor: state.isEditor });
  reload.delay(RELOAD_DELAY);
}

export function shortcutDeleted(key: string): void {
  state.deletedKeys.add(key);
  onKeystoreChange(key);
}
