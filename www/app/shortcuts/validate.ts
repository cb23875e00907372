import { LOG } from '../core/log.ts';
import { nullFunc } from '../core/namespace.ts';
import { stringifyError } from '../core/utils/records.ts';
import { DAVAVA } from '../meet/channels/index.ts';
import { model } from '../meet/channels/state.ts';
import { outlasting } from '../cloud/failures.ts';
import { Ferrun } from '../cloud/index.ts';
import { ObjectNotFoundError } from '../server/errors.ts';
import { isBasicUser } from '../server/user/rights.ts';
import { CONTACTS } from '../store/contacts/index.ts';
import { isSame, kindOf, kinds, TAG, type ShortcutEntry, type ShortcutValue } from './entry.ts';
import { inOrder } from './order.ts';
import { publish, state } from './state.ts';
import { deleteShortcut, deleteShortcutsAndUpdateIndices, updateShortcut } from './writes.ts';

/** The keys about which a server is being asked or told. Validations follow each other quickly. */
const underWay = new Set<string>();

function once({ key }: ShortcutEntry, work: () => Promise<unknown>): void {
  if (underWay.has(key)) return;
  underWay.add(key);
  void work()
    .catch(nullFunc)
    .finally(() => underWay.delete(key));
}

/** The entries to show, in order. Those that lead nowhere are marked `invalid`; what is gone for good is deleted. */
export async function validateShortcuts(): Promise<ShortcutEntry[]> {
  if (state.home === 'settings') return keepFound();
  const duplicates = duplicatesIn(state.list);
  const stale = state.list.filter(
    (entry) => ('key' in entry.value || entry.value.removed) && !duplicates.includes(entry),
  );
  // On older servers, an entry that is being changed is there twice for a moment.
  if (state.writing === 0) void deleteWaste(duplicates, stale);
  const kept = state.list.filter((entry) => !duplicates.includes(entry) && !stale.includes(entry));
  for (const entry of kept) check(entry);
  return inOrder(kept);
}

/** Under one name, another device or the administrator may have put another number or page. */
const leadsToSame = (a: ShortcutValue, b: ShortcutValue) =>
  String(a.phone) === String(b.phone) && a.address === b.address;

/** The shortcuts to delete, as they are there twice. Of two that are the same, the first goes that isn't locked. */
export function duplicatesIn(list: readonly ShortcutEntry[]): ShortcutEntry[] {
  const going: ShortcutEntry[] = [];
  for (const entry of list) {
    const isTwin = (other: ShortcutEntry) =>
      other !== entry &&
      !going.includes(other) &&
      isSame(entry.value, other.value) &&
      leadsToSame(entry.value, other.value);
    if (entry.editable !== false && list.some(isTwin)) going.push(entry);
  }
  return going;
}

async function deleteWaste(duplicates: ShortcutEntry[], stale: ShortcutEntry[]): Promise<void> {
  const count = duplicates.length + stale.length;
  if (count === 0) return;
  LOG.i(TAG, `Removing ${count} invalid shortcut promises`);
  await Promise.all(stale.map(deleteShortcut));
  if (duplicates.length > 0) await deleteShortcutsAndUpdateIndices(duplicates);
}

function check(entry: ShortcutEntry): void {
  const { key, value, editable } = entry;
  const kind = kindOf(value);
  if (!value.version) {
    const version = kind === kinds.GROUP ? 2 : 1;
    once(entry, () => updateShortcut(key, { ...value, version }, editable));
  } else if (kind === kinds.DAVAVA_CHANNEL) mark(entry, Boolean(channelOf(entry)));
  else if (kind === kinds.FERRUN_STREAM) checkStream(entry);
  else if (kind === kinds.CONTACT && CONTACTS.isSyncDone()) checkContact(entry);
}

function mark(entry: ShortcutEntry, isValid: boolean): void {
  if (isValid) delete entry.invalid;
  else entry.invalid = true;
}

export function channelOf({ value }: ShortcutEntry) {
  return DAVAVA.isEnabled() ? DAVAVA.getChannelForID(value.channelId) : undefined;
}

function checkStream(entry: ShortcutEntry): void {
  const { convId } = entry.value;
  if (isBasicUser() || !Ferrun.getIsEnabled()) return mark(entry, false);
  if (!Ferrun.isSyncDone()) return;
  if (Ferrun.getConversation(convId, true)) return mark(entry, true);
  once(entry, async () => {
    const isFound = Boolean(await outlasting(() => Ferrun.getConversation(convId)));
    mark(entry, isFound);
    if (isFound) return;
    LOG.i(TAG, `Marking shortcut as invalid since no conversation was found for convId: ${convId}`);
    await deleteShortcutsAndUpdateIndices([entry]);
  });
}

function checkContact(entry: ShortcutEntry): void {
  const { contactId: id, index } = entry.value;
  mark(entry, typeof id === 'string' && id !== '');
  if (entry.invalid) return LOG.e(TAG, `Shortcut at index: ${index} has no contactId. Marking as invalid.`);
  if (id!.includes('Personal_') || CONTACTS.getContactById(id!)) return;
  once(entry, () =>
    CONTACTS.getContact(id, true).catch(async (error) => {
      LOG.w(TAG, `Failed to fetch contact: ${stringifyError(error)}`);
      // A server that didn't answer has said nothing about them.
      if (error instanceof ObjectNotFoundError) await deleteShortcutsAndUpdateIndices([entry]);
    }),
  );
}

/** In the settings file, what can't be found is dropped without asking anybody. */
async function keepFound(): Promise<ShortcutEntry[]> {
  await CONTACTS.isFullyLoaded();
  const isGone = (entry: ShortcutEntry) => {
    const { type, contactId } = entry.value;
    if (type === kinds.DAVAVA_CHANNEL)
      return DAVAVA.isEnabled() && Boolean(model.channels) && !channelOf(entry);
    const id = String(contactId);
    const isKnown = id.includes('Personal_') ? CONTACTS.isDeviceContactsLoaded() : CONTACTS.isSyncDone();
    return type === kinds.CONTACT && isKnown && !CONTACTS.getContactById(id);
  };
  const kept = state.list.filter((entry) => !isGone(entry));
  if (kept.length < state.list.length) {
    state.list = kept;
    publish();
  }
  return inOrder(kept);
}
