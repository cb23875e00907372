import { pick } from '../../dev/servers/company/random.ts';

type Next = () => number;
type Holder = Record<string, unknown>;

// prettier-ignore
const junk: unknown[] = [
  undefined, null, true, false, 0, -1, 1.5, 1e308, '', ' ', 'null', '__proto__', 'constructor', '%', '{', '(*[\\', '\ud800',
  '<img src=x onerror="throw 1">', 'x'.repeat(5000), [], [null], [[]], ['a', 1, {}], {}, { length: 3 }, { toString: 1 },
  JSON.parse('{"__proto__":{"polluted":true}}'),
];

const isHolder = (value: unknown): value is Holder => typeof value === 'object' && value !== null;

/** The value, or the record in it if it is a JSON text. */
function unpacked(value: unknown): unknown {
  try {
    return typeof value === 'string' && value.startsWith('{') ? JSON.parse(value) : undefined;
  } catch {
    return undefined;
  }
}

/** A copy in which one member, at any depth, is missing or wrong. */
function spoilMember(next: Next, value: unknown, kept: string[], depth = 0): unknown {
  if (depth && next() < 0.15) return pick(next, junk);
  const inner = unpacked(value);
  if (inner) return JSON.stringify(spoilMember(next, inner, kept));
  const names = isHolder(value) ? Object.keys(value).filter((name) => !kept.includes(name)) : [];
  if (!isHolder(value) || !names.length) return pick(next, junk);
  const name = pick(next, names);
  const copy = Array.isArray(value) ? [...value] : { ...value };
  return Object.assign(copy, { [name]: spoilMember(next, value[name], kept, depth + 1) });
}

/** Spoils up to three members. Those in `kind` usually stay, as the message would otherwise reach no handler. */
export function spoil(next: Next, sample: object, kind: string[]): unknown {
  const kept = next() < 0.95 ? kind : [];
  let spoilt = spoilMember(next, sample, kept);
  for (let more = 0; more < 2 && next() < 0.4; more++) spoilt = spoilMember(next, spoilt, kept);
  return spoilt;
}

/** The spoilt message as a text, which may also be cut off or be no record at all. */
export function spoiltText(next: Next, sample: object, kind: string[]): string {
  const chance = next();
  const text = JSON.stringify(chance < 0.02 ? pick(next, junk) : spoil(next, sample, kind)) ?? '';
  return chance > 0.97 ? text.slice(0, Math.floor(next() * text.length)) : text;
}
