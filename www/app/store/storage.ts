import type { DialRule } from '../calls/dial/rules.ts';
import type { ChatDrafts } from '../chat/drafts.ts';
import type { ActiveRoom } from '../chat/records.ts';
import { LOG } from '../core/log.ts';
import { newQueue } from '../core/utils/waiting.ts';
import type { CloudToken } from '../deploy/cloud-sign-in/token.ts';
import type { StatusLocation } from '../presence/places/geofences.ts';
import type { Choice as PlaceChoice } from '../presence/places/locations.ts';
import type { Schedule } from '../presence/schedules.ts';
import type { CalCredentials } from '../presence/status/calendar.ts';
import type { DynamicStatus } from '../presence/status/record.ts';
import type { Account } from '../server/user/account-record.ts';
import type { Destination } from '../server/user/numbers/destination-record.ts';
import type { Features, OwnContact } from '../server/user/state.ts';
import { seal, unseal } from './at-rest.ts';
import { DATASTORE } from './datastore.ts';
import type { ContactGroup } from './groups/table.ts';

/** Serialises writes of sealed values, as a later change could otherwise overtake the sealing of an earlier one. */
const inTurn = newQueue();

/** The operations on one key. `reading` and `writing` name them in the log when they fail. */
interface Key<Get, Value> {
  reading: string;
  writing: string;
  get: Get;
  set: (value: Value) => Promise<void>;
  /** Clears and sets in one step. `set` alone may leave old rows behind. */
  replace?: (value: Value) => Promise<void>;
  clear: () => Promise<void>;
}

/** A key that holds a record or list; null when there is none. */
function structure<Value>(id: number): Key<() => Promise<Value | null>, Value> {
  return {
    reading: 'Get JSON value',
    writing: 'set value',
    get: () => DATASTORE.getJSONValue(id),
    set: (value) => DATASTORE.setValue(id, 0, value),
    clear: () => DATASTORE.removeValue(id),
  };
}

/** A key that holds a text; the empty one when there is none. */
function text(id: number): Key<() => Promise<string>, string> {
  return { ...structure<string>(id), reading: 'Get value', get: () => DATASTORE.getValue(id) };
}

/** A key that holds a whole number, stored as text. */
function integer(id: number): Key<(fallback: number) => Promise<number>, number> {
  const { get, set, reading, writing, clear } = text(id);
  return {
    reading,
    writing,
    clear,
    get: async (fallback) => {
      const stored = parseInt(await get(), 10);
      return Number.isNaN(stored) ? fallback : stored;
    },
    set: (value) => set(String(value)),
  };
}

/** A key that holds a list, with a row for each element. Clear it before setting a shorter one. */
function list<Item>(id: number, parse = true): Key<() => Promise<Item[]>, readonly Item[]> {
  return {
    reading: 'Get array values',
    writing: 'set array values',
    // One damaged row is no reason to lose the others.
    get: async () => (await DATASTORE.getAllValues(id, parse)).filter((item) => item !== null),
    set: (items) => DATASTORE.setValueArray(id, items),
    replace: (items) => DATASTORE.replaceValueArray(id, items),
    clear: () => DATASTORE.removeAllValues(id),
  };
}

/** A key that holds a list whose elements have the server's numbers. */
function record<Item>(id: number): Key<() => Promise<Record<number, Item>>, Record<number, Item>> {
  return {
    ...list<Item>(id),
    get: () => DATASTORE.getAllValues(id, true, true),
    set: (items) => DATASTORE.setValueArray(id, items),
    replace: (items) => DATASTORE.replaceValueArray(id, items),
  };
}

/** Seals the values of a key, for passwords, PINs and tokens: nobody who looks into the database can read them. */
function sealed<Value>(key: Key<() => Promise<Value | null>, Value>): typeof key {
  return {
    ...key,
    get: () => inTurn(async () => unseal(await key.get())),
    set: (value) => inTurn(async () => key.set((await seal(value)) as Value)),
    clear: () => inTurn(key.clear),
  };
}

function sealedList<Item>(key: Key<() => Promise<Item[]>, readonly Item[]>): typeof key {
  return {
    ...key,
    get: () =>
      inTurn(async () => {
        const items = await Promise.all((await key.get()).map(unseal));
        return items.filter((item) => item !== null);
      }),
    set: (items) => inTurn(async () => key.set((await Promise.all(items.map(seal))) as Item[])),
    replace: (items) => inTurn(async () => key.replace!((await Promise.all(items.map(seal))) as Item[])),
    clear: () => inTurn(key.clear),
  };
}

const keys = {
  /** The time stamp in the directory server's last answer. */
  ContactsTimestamp: text(1),
  Features: structure<Features>(2),
  UserContact: structure<OwnContact>(3),
  /** Sealed, as it holds the voicemail's PIN. */
  AccountInfo: sealed(structure<Account>(4)),
  /** Sealed, as they hold the softphone's password. */
  Destinations: sealedList(list<Destination>(5)),
  Statuses: list<DynamicStatus>(6),
  CurrentStatus: structure<DynamicStatus>(7),
  Groups: list<ContactGroup>(8),
  Voicemails: list(9),
  CorpLocations: record<StatusLocation>(10),
  PersonalLocations: record<StatusLocation>(11),
  Schedules: list<Schedule>(12),
  CorpLocEnableList: list<PlaceChoice>(13),
  /** Sealed, as it may hold the calendar's password. */
  CalCredentials: sealed(structure<CalCredentials>(14)),
  ServerVersion: text(15),
  /** Ids only, as earlier versions kept them. */
  OldSearches: list<string>(16, false),
  ListStatuses: list<string>(17, false),
  /** The day on which the extended settings were unlocked. */
  AdminSettings: text(18),
  /** The highest sequence number received on the server's web socket. */
  HighestWspSeq: integer(19),
  /** The rooms by their ids. */
  ActiveChats: structure<Record<string, Partial<ActiveRoom>>>(20),
  SearchLastQuery: text(21),
  ActiveMeet: structure<{ meetId: string; call: boolean }>(22),
  Hotkeys: structure(23),
  FloaterLocation: list(24),
  /** The newest first. Sealed, as a number may be followed by pauses and a PIN. */
  Searches: sealedList(list<{ type: string | number; id: string }>(25)),
  /** The cloud sign-in's tokens. */
  FerrunToken: sealed(structure<CloudToken>(26)),
  ContactImageUrl: text(27),
  /** Rules for the digits of dialled numbers. */
  RegexInfo: structure<readonly DialRule[]>(28),
  ChatDrafts: sealed(structure<ChatDrafts>(29)),
};

type Keys = typeof keys;
type Storage = { [Name in keyof Keys as `get${Name}`]: Keys[Name]['get'] } & {
  [Name in keyof Keys as `set${Name}`]: Keys[Name]['set'];
} & { [Name in keyof Keys as `clear${Name}`]: Keys[Name]['clear'] };

/** Small values by name: `getFeatures()`, `setFeatures(value)`, `clearFeatures()`. All wait until the database is open. */
export const STORAGE = Object.fromEntries(
  Object.entries(keys).flatMap(([name, key]) => [
    [`get${name}`, whenOpen(key.get, `${key.reading} failed for ${name}`)],
    [`set${name}`, whenOpen(key.set, `${key.writing} failed for ${name}`)],
    [`clear${name}`, whenOpen(key.clear, `clear failed for ${name}`)],
  ]),
) as Storage;

export type StoredValues = { [Name in keyof Keys]: Parameters<Keys[Name]['set']>[0] };

/** Puts a value in the place of all that the key has held. Models go through `keep`. */
export async function replaceStored<Name extends keyof Keys>(
  name: Name,
  value: StoredValues[Name],
): Promise<void> {
  const { set, replace = set, writing } = keys[name];
  await whenOpen(replace, `${writing} failed for ${name}`)(value);
}

function whenOpen(operation: (value: never) => Promise<unknown>, failure: string) {
  return async (value?: unknown): Promise<unknown> => {
    try {
      await DATASTORE.getInitPromise();
      return await operation(value as never);
    } catch (error) {
      LOG.e('database', `STORAGE: ${failure}`);
      throw error;
    }
  };
}
