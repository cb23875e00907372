type Bag = Record<string, unknown>;

/** Keys that lead to the prototype, which all objects share. They are never copied from outside data. */
const UNSAFE_KEYS = new Set(['__proto__', 'constructor', 'prototype']);

/** The keys of a record that may be copied or merged. */
export function safeKeys(record: object): string[] {
  return Object.keys(record).filter((key) => !UNSAFE_KEYS.has(key));
}

/** Whether the value is a record or a list. */
export function isObject(value: unknown): value is Bag {
  return typeof value === 'object' && value !== null;
}

/** Whether the value is a record, and not a list. */
export function isRecord(value: unknown): value is Record<string, unknown> {
  return isObject(value) && !Array.isArray(value);
}

/**
 * Parses a JSON text; undefined if it is none. The parser's own error isn't passed on, as it quotes the text,
 * which may hold secrets.
 */
export function fromJson(text: unknown): unknown {
  try {
    return JSON.parse(text as string);
  } catch {
    return undefined;
  }
}

/** The text or number in a field that may hold anything, as text. Empty for any other value. */
export function asText(value: unknown): string {
  return typeof value === 'string' || typeof value === 'number' ? String(value) : '';
}

/**
 * The record with these fields as numbers: servers also send them as texts. Empty and missing fields stay as they are.
 */
export function withNumbers<Wire extends object>(record: Wire, ...fields: (keyof Wire)[]): Wire {
  return withTextsRead(record, fields, Number);
}

/** The same for fields that are true or false. */
export function withFlags<Wire extends object>(record: Wire, ...fields: (keyof Wire)[]): Wire {
  return withTextsRead(record, fields, isTrue);
}

function withTextsRead<Wire extends object>(
  record: Wire,
  fields: (keyof Wire)[],
  read: (text: unknown) => unknown,
): Wire {
  const given = fields.filter((field) => asText(record[field]) !== '');
  return { ...record, ...Object.fromEntries(given.map((field) => [field, read(record[field])])) };
}

/** Whether a flag is set, in any of the forms that servers use. */
export const isTrue = (flag: unknown): boolean => /^(true|1)$/i.test(String(flag));

/**
 * The entries of a list. Servers may send a single entry without its list, and an empty list as an empty text. Empty
 * places are dropped.
 */
export function asList<Entry>(value: readonly Entry[] | Entry | null | undefined): NonNullable<Entry>[] {
  const entries = value === '' ? [] : [value].flat();
  return entries.filter((entry) => entry !== null && entry !== undefined) as NonNullable<Entry>[];
}

/** The record with these fields as texts: servers also send phone numbers and codes as numbers. */
export function withTexts<Wire extends object>(record: Wire, ...fields: (keyof Wire)[]): Wire {
  const numbers = fields.filter((field) => typeof record[field] === 'number');
  return { ...record, ...Object.fromEntries(numbers.map((field) => [field, String(record[field])])) };
}

/** The time in a field, in ms since 1970, whether it came as that or as a date. NaN where there is none. */
export function asTime(value: unknown): number {
  const text = asText(value);
  return new Date(/^\d+$/.test(text) ? Number(text) : text).getTime();
}

/** Lists and records copied through all levels; dates, elements and other things stay as they are. */
export function deepCopy<T>(value: T): T {
  if (!isObject(value)) return value;
  if (Array.isArray(value)) return value.map(deepCopy) as T;
  if (Object.prototype.toString.call(value) !== '[object Object]') return value;
  const copy = Object.create(Object.getPrototypeOf(value));
  for (const key of safeKeys(value)) copy[key] = deepCopy(value[key]);
  return copy;
}

/**
 * What changed from `before` to `after`, for `applyDiff`; undefined when nothing did. Inside records and lists
 * only the changed keys are kept, and a key that is gone stands there as undefined.
 */
export function diff(before: object, after: object, keys?: readonly string[]): Bag | undefined;
export function diff(before: unknown, after: unknown, keys?: readonly string[]): unknown;
export function diff(before: unknown, after: unknown, keys: readonly string[] = []): unknown {
  if (before === after) return undefined;
  if (!isObject(after)) return after;
  const old: Bag = isObject(before) ? before : {};
  const all = [...safeKeys(old), ...safeKeys(after).filter((key) => !Object.hasOwn(old, key))];
  const changes: Bag = {};
  for (const key of keys.length ? all.filter((name) => keys.includes(name)) : all) {
    if (old[key] === after[key]) continue;
    const bothNested = isObject(old[key]) && isObject(after[key]);
    const change = bothNested ? diff(old[key], after[key]) : after[key];
    if (change !== undefined || !bothNested) changes[key] = change;
  }
  return Object.keys(changes).length ? changes : undefined;
}

/** Brings a difference made by `diff` into the target, in place. */
export function applyDiff(target: object, difference: Bag): void {
  const into = target as Bag;
  for (const key of safeKeys(difference)) {
    const change = difference[key];
    if (change === undefined) delete into[key];
    else if (isObject(change) && isObject(into[key])) applyDiff(into[key], change);
    else into[key] = deepCopy(change);
  }
  // Removes empty places at the end, as the list may have become shorter.
  if (Array.isArray(target)) while (target.length && target.at(-1) === undefined) target.pop();
}

/** The value at a dotted path; undefined when a step is missing. */
export function getNestedProp(path: string, record: unknown): unknown {
  if (typeof path !== 'string' || !isObject(record)) return undefined;
  let value: unknown = record;
  for (const name of path.split('.')) {
    if (!isObject(value) || !Object.hasOwn(value, name)) return undefined;
    value = value[name];
  }
  return value ?? undefined;
}

export function removeFromArray<T>(list: T[], item: T): void {
  const position = list.indexOf(item);
  if (position >= 0) list.splice(position, 1);
}

/** JSON text for the log: errors with their message and stack, and each record only where it is met first. */
export function stringifyError(value: unknown): string {
  const seen = new Set<unknown>();
  try {
    const text = JSON.stringify(value, (_key, part) => {
      if (!isObject(part)) return part;
      if (seen.has(part)) return undefined;
      seen.add(part);
      if (!(part instanceof Error)) return part;
      return Object.fromEntries(Object.getOwnPropertyNames(part).map((name) => [name, (part as Bag)[name]]));
    });
    return text ?? String(value);
  } catch {
    return String(value);
  }
}
