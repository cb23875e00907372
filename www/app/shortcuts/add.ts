/*
 * Turns contacts, groups, channels, streams, phone numbers and addresses into shortcut values and
 * saves them. All of them go through `add`, which drops duplicates, numbers the rest if a place is
 * given, and reports the skipped count at once and the saving as a promise. Functions that return
 * a promise pass a failed save on to their caller; those for channels and streams return the count
 * immediately and show a notice if saving fails.
 */
import { Locale } from '../core/locale.ts';
import { format } from '../core/namespace.ts';
import { autoDismissToast } from '../widgets/notices/notices.ts';
import { showToast } from '../widgets/dialogs/ok-dialogs.ts';
import { isSame, kinds, type ShortcutEntry, type ShortcutValue } from './entry.ts';
import { state } from './state.ts';
import { saveShortcuts } from './writes.ts';

export interface Binder {
  id: string;
  name?: string;
  thumbnail_uri?: string;
}

export interface Stream {
  id: string;
  name?: string;
}

/**
 * The default is read at each call, so it is the list of that moment.
 */
export function shortcutExists(value: ShortcutValue, list: readonly ShortcutEntry[] = state.list): boolean {
  return list.some((entry) => isSame(value, entry.value));
}

/** Stores the shortcuts that aren't there yet: from a place on, or at the end. */
function add(values: readonly ShortcutValue[], position?: number | null, check = true) {
  // Looks at earlier values of the same call too, as they aren't in the list yet. With B stored,
  // A, B, A leaves the first A, and two are skipped.
  const isNew = (value: ShortcutValue, place: number) =>
    !shortcutExists(value) && !values.slice(0, place).some((earlier) => isSame(value, earlier));
  // Without the check, duplicates are stored as well and the skipped count is 0.
  const fresh = check ? values.filter(isNew) : values;
  // Null and undefined both mean the end; 0 is a real place, which a test for truth would miss.
  const inserts = typeof position === 'number';
  // Numbered after the filtering, so skipped values leave no gap: two new ones from place 3 get 3
  // and 4.
  const placed = inserts ? fresh.map((value, place) => ({ ...value, index: position + place })) : fresh;
  return { skipped: values.length - fresh.length, stored: Promise.all(saveShortcuts(placed, inserts)) };
}

/** For callers that don't wait: the user hears of a failure here. */
function addUnheard(values: readonly ShortcutValue[], check: boolean, position?: number): number {
  const { skipped, stored } = add(values, position, check);
  // The count is returned before the saving ends, so it says nothing about success. Without this
  // handler a failure would be an unhandled rejection.
  stored.catch(() => autoDismissToast(Locale.S.ShortcutNotSaved));
  return skipped;
}

/** Returns whether one of them was there already. */
export async function addContactShortcuts(
  contacts: readonly { id: string }[],
  _check?: boolean,
  position?: number,
): Promise<boolean> {
  const values = contacts.map(({ id }) => ({ type: kinds.CONTACT, contactId: id, version: 1 }));
  const { skipped, stored } = add(values, position);
  await stored;
  return skipped > 0;
}

/** Returns how many were there already, as the next two do. */
export async function addGroupShortcuts(
  groups: readonly { id?: number; name?: string }[],
  position?: number,
): Promise<number> {
  // Unlike the other values made here, these carry their kind in `type2` and have version 2. The
  // group itself goes along with its id, which may be undefined.
  const values = groups.map((group) => ({ type2: kinds.GROUP, groupId: group.id, group, version: 2 }));
  const { skipped, stored } = add(values, position);
  await stored;
  return skipped;
}

export const fromBinder = ({ id, name, thumbnail_uri }: Binder) => ({
  channelId: id,
  name,
  thumb: thumbnail_uri,
});
export const fromStream = ({ id, name }: Stream) => ({ convId: id, name });

/**
 * Returns 0 unless `check` is set, as duplicates are looked for only then.
 */
export function addChannelShortcuts(binders: readonly Binder[], check = false, position?: number): number {
  const values = binders.map((binder) => ({ type: kinds.DAVAVA_CHANNEL, ...fromBinder(binder), version: 1 }));
  return addUnheard(values, check, position);
}

export function addWZStreamShortcuts(streams: readonly Stream[], check = false, position?: number): number {
  const values = streams.map((stream) => ({ type: kinds.FERRUN_STREAM, ...fromStream(stream), version: 1 }));
  return addUnheard(values, check, position);
}

export function tellNameIsTaken(name = ''): void {
  showToast(format(Locale.S.AddDuplicateItemToShortcuts, name), Locale.S.DuplicateShortcut);
}

async function addNamed(named: ShortcutValue, position?: number): Promise<void> {
  // `named` is spread last, so its own fields win over the defaults. With one value, `skipped` is
  // 0 or 1.
  const { skipped, stored } = add([{ version: 1, alreadyCreated: true, ...named }], position);
  if (skipped > 0) {
    tellNameIsTaken(named.name);
    // The user has been told by now; the error lets the caller know that nothing was added.
    throw new Error('There is a shortcut of that name');
  }
  await stored;
}

export async function addSpeeddialShortcut(
  name: string,
  phone: string,
  external?: { id: string } | null,
  position?: number,
): Promise<void> {
  if (!external) return addNamed({ name, phone, type: kinds.SPEED_DIAL }, position);
  // Waits for the save, so the notice of success can't appear after a failure or a duplicate.
  await addNamed({ name, phone, type: kinds.SPEED_DIAL_EXTERNAL_CONTACT, contactId: external.id }, position);
  autoDismissToast(format(Locale.S.SpeedDialShortcutAdded, name));
}

export function addUrlShortcut(name: string, address: string, position?: number): Promise<void> {
  return addNamed({ name, address, type: kinds.URL }, position);
}
