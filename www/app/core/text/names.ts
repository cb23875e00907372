import { get as getSetting } from '../settings/lookup.ts';
import { LOG } from '../log.ts';
import { asText } from '../utils/records.ts';

export interface Named {
  firstName?: string | null;
  lastName?: string | null;
}

/**
 * A person's names in the user's order, or in the natural one when asked. A single name stands where the last
 * name would stand.
 */
export function nameInOrder({ firstName, lastName }: Named, natural = false) {
  const reversed = !natural && Boolean(getSetting('reverseNameOrdering'));
  const [first, last] = firstName && lastName ? [firstName, lastName] : ['', firstName || lastName || ''];
  return reversed ? { first: last, last: first } : { first, last };
}

export function nameText(contact: Named, natural = false): string {
  const { first, last } = nameInOrder(contact, natural);
  return `${first} ${last}`.trim();
}

type Sortable = Named & { call?: Named; contact?: Named };

/** Sorts the given list by name in the user's order. Entries without a name come first. */
export function sortAlphabetically(entries: Sortable[]): void {
  const names = new Map(
    entries.map((entry) => {
      const { first, last } = nameInOrder(entry.call ?? entry.contact ?? entry);
      return [entry, first + last];
    }),
  );
  entries.sort((a, b) => compareCodeUnits(names.get(a)!, names.get(b)!));
}

export function compareCodeUnits(a: string, b: string): number {
  if (a === b) return 0;
  return a < b ? -1 : 1;
}

interface StatusEntry {
  name?: string;
  status?: { name?: string };
}

/** Sorts the given list by the rules of the user's language. */
export function sortStatusesAlphabetically<T extends StatusEntry>(entries: T[]): T[] {
  const nameOf = (entry: T) => entry.status?.name ?? entry.name ?? '';
  return entries.sort((a, b) => nameOf(a).localeCompare(nameOf(b)));
}

/** Both texts with a blank between them, or the one that is not empty, or the fallback. */
export function getDisplayString(first?: string, second?: string, fallback = ''): string {
  return [first, second].filter(Boolean).join(' ') || fallback;
}

const AVATAR_COLORS = ['#f3d280', '#ffa9a9', '#97e67f', '#afd6f6', '#c0b8fd', '#a4f0ff'] as const;

/**
 * A contact's colour, the same on every device. Personal contacts have ids like "Personal_17", in which only
 * the part after the first "_" counts.
 */
export function setContactColor(id?: string | number | null, personal?: boolean): string {
  try {
    let text = String(id || '');
    if (personal ?? text.includes('Personal_')) text = text.slice(text.indexOf('_') + 1);
    const digits = text.replace(/^0+|0+$|\D/g, '').slice(-3);
    return AVATAR_COLORS[Number(digits) % AVATAR_COLORS.length]!;
  } catch (error) {
    LOG.d('utils', `Color index generation exception : ${(error as Error).message}`);
    return AVATAR_COLORS[0];
  }
}

/** The form in which logins and mail addresses are compared, as their capitals vary. */
export const addressKey = (address: unknown): string => asText(address).toLowerCase();

export const isSameAddress = (a?: string | null, b?: string | null): boolean =>
  addressKey(a) === addressKey(b);

/** A map by login or mail address that ignores capitals. */
export class AddressMap<Value> extends Map<string, Value> {
  override get(address: string): Value | undefined {
    return super.get(addressKey(address));
  }
  override has(address: string): boolean {
    return super.has(addressKey(address));
  }
  override set(address: string, value: Value): this {
    return super.set(addressKey(address), value);
  }
  override delete(address: string): boolean {
    return super.delete(addressKey(address));
  }
}
