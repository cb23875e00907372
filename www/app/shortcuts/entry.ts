import { LOG } from '../core/log.ts';
import { asText, fromJson, isRecord, withFlags, withNumbers } from '../core/utils/records.ts';

export const TAG = 'ShortcutsModel';

/** The kinds of shortcut, by the numbers that every client stores. */
export const kinds = {
  URL: 0,
  CONTACT: 1,
  SPEED_DIAL: 2,
  DAVAVA_CHANNEL: 3,
  GROUP: 4,
  FERRUN_STREAM: 5,
  SPEED_DIAL_EXTERNAL_CONTACT: 6,
} as const;

/** Values of a later version are kept, and not shown. */
export const API_VER = 2;

/** The `type` of the entry which tells every client that the shortcuts live in the keystore. */
export const MARKER = 'synced';

export interface ShortcutValue {
  type?: number | typeof MARKER;
  /** Groups have their kind here, so that clients from before them pass them over. */
  type2?: number;
  version?: number;
  /** The place on the bar, from 0. */
  index?: number;
  name?: string;
  address?: string;
  phone?: string;
  alreadyCreated?: boolean;
  contactId?: string;
  /** Only other clients write it. */
  contact?: { id?: string; login?: string };
  channelId?: string;
  thumb?: string;
  convId?: string;
  groupId?: number | string;
  group?: { id?: number; name?: string };
  removed?: boolean;
  /** An old migration stored whole entries as values. */
  key?: unknown;
  isExternal?: boolean;
}

export interface ShortcutEntry {
  key: string;
  value: ShortcutValue;
  /** The place that the administrator has given it; -1 for none. */
  index?: number | string;
  /** False: the administrator has locked it. */
  editable?: boolean;
  /** What it leads to is gone. Never stored on the server. */
  invalid?: boolean;
}

export function kindOf({ type, type2 }: ShortcutValue): number | typeof MARKER | undefined {
  return type === MARKER || (typeof type === 'number' && type >= 0) ? type : type2;
}

export const isMarker = ({ value }: ShortcutEntry): boolean => value.type === MARKER;

/** The place on which the server insists. */
export function pinnedIndex({ index }: ShortcutEntry): number | undefined {
  const place = parseInt(String(index), 10);
  return place >= 0 ? place : undefined;
}

type Field = 'name' | 'contactId' | 'channelId' | 'groupId' | 'convId';

/** By kind: what makes two shortcuts the same, and what one is looked up by. */
const identities = new Map<unknown, { same: Field; found?: Field }>([
  [kinds.URL, { same: 'name' }],
  [kinds.CONTACT, { same: 'contactId', found: 'contactId' }],
  [kinds.SPEED_DIAL, { same: 'name', found: 'name' }],
  [kinds.DAVAVA_CHANNEL, { same: 'channelId', found: 'channelId' }],
  [kinds.GROUP, { same: 'groupId', found: 'groupId' }],
  [kinds.FERRUN_STREAM, { same: 'convId', found: 'convId' }],
  [kinds.SPEED_DIAL_EXTERNAL_CONTACT, { same: 'name', found: 'contactId' }],
]);

/** The two kinds of speed dial share their names. */
function familyOf(value: ShortcutValue): unknown {
  const kind = kindOf(value);
  return kind === kinds.SPEED_DIAL_EXTERNAL_CONTACT ? kinds.SPEED_DIAL : kind;
}

export function isSame(a: ShortcutValue, b: ShortcutValue): boolean {
  const field = identities.get(kindOf(a))?.same;
  if (!field || a[field] === undefined) return false;
  return familyOf(a) === familyOf(b) && String(a[field]) === String(b[field]);
}

/** Numbers and their decimal text are the same id. */
export function standsFor(value: ShortcutValue, id: unknown, kind: unknown): boolean {
  const field = identities.get(kind)?.found;
  if (!field || kindOf(value) !== kind || value[field] === undefined) return false;
  return String(value[field]) === String(id);
}

/** Whether the name that somebody has typed for a shortcut is another one's. */
export function nameIsTaken(
  { key, value }: { key?: string; value?: ShortcutValue },
  list: readonly ShortcutEntry[],
): boolean {
  if (!value || !(key || value.isExternal)) return false;
  const isSpeedDial = familyOf(value) === kinds.SPEED_DIAL;
  if (!isSpeedDial && value.type !== kinds.URL && !value.isExternal) return false;
  const namesakes = list.filter((other) => other.key !== key && other.value.name === value.name);
  return namesakes.some((other) => !isSpeedDial || familyOf(other.value) === kinds.SPEED_DIAL);
}

/** Reads an entry from the server, the device or the settings. An unreadable one is skipped, but not deleted. */
export function readEntry(received: unknown): ShortcutEntry | undefined {
  if (!isRecord(received)) return undefined;
  const value = typeof received.value === 'string' ? fromJson(received.value) : received.value;
  if (isRecord(value))
    return { ...withFlags(received, 'editable'), value: readValue(value) } as unknown as ShortcutEntry;
  LOG.w(TAG, `The shortcut ${String(received.key)} can't be read, and is skipped`);
  return undefined;
}

/** Other clients and the administrator's page may write numbers as texts, and ids as numbers. */
function readValue(value: ShortcutValue): ShortcutValue {
  const read = withNumbers(
    value,
    'type2',
    'version',
    'index',
    ...(value.type === MARKER ? [] : ['type' as const]),
  );
  for (const id of ['contactId', 'channelId', 'convId'] as const) if (read[id]) read[id] = asText(read[id]);
  return read;
}

type Rules = Pick<ShortcutEntry, 'index' | 'editable'>;

/** The SQL store keeps nothing of an entry but key and value: the administrator's rules go inside the value. */
export function packedForDevice(entry: ShortcutEntry): ShortcutEntry {
  const { index, editable } = entry;
  if (editable !== false && pinnedIndex(entry) === undefined) return entry;
  return { ...entry, value: { ...entry.value, rules: { index, editable } } as ShortcutValue };
}

export function unpacked(entry: ShortcutEntry): ShortcutEntry {
  const { rules, ...value } = entry.value as ShortcutValue & { rules?: Rules };
  return { ...entry, ...rules, value };
}
