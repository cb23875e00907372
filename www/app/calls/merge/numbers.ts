import { PRIVATE_NUMBER } from '../../core/text/unpublished-numbers.ts';
import { escapeRegExp } from 'es-toolkit';

// How alike two spellings of a number are.

/** How alike two numbers are. 0: not at all. 1: perhaps. 2: too alike for chance. */
export type Rank = 0 | 1 | 2;

/** What is compared of a number. One that is mostly letters stays as it is. */
export function normaliseMergeNumber(number: string | null | undefined): string {
  const user = (number ?? '').split('@', 1)[0]!;
  if (user === PRIVATE_NUMBER || user === 'anonymous') return '';
  const keys = user.replace(/[^\d*#]/g, '');
  return keys.length > 2 ? keys : user;
}

function digitsByLength(one: string, other: string): [shorter: string, longer: string] {
  const [first, second] = [one.replace(/[^\d;]/g, ''), other.replace(/[^\d;]/g, '')];
  return first.length <= second.length ? [first, second] : [second, first];
}

/** Ranks numbers of which one ends with the other. If prefixes of nodes are given, only one of those may stand before it. */
export function rankNumberMatch(one: string, other: string, peerPrefixes?: readonly string[]): Rank {
  if (!one || !other) return 0;
  const [shorter, longer] = digitsByLength(one, other);
  if ((!shorter && longer) || !longer.endsWith(shorter)) return 0;
  if (peerPrefixes) return peerPrefixes.some((prefix) => prefix && prefix + shorter === longer) ? 2 : 0;
  const [shared, more] = [shorter.length, longer.length - shorter.length];
  return shared > 6 || (shared > 5 && more < 3) || (shared > 4 && more < 2) ? 2 : 1;
}

/** Ranks numbers that begin differently. */
export function rankEndOfNumber(one: string, other: string): Rank {
  const [shorter, longer] = digitsByLength(one, other);
  const { length } = shorter;
  let shared = 0;
  while (shared < length && shorter.at(-1 - shared) === longer.at(-1 - shared)) shared++;
  if (shared < 4) return shared === 3 && length === 6 ? 1 : 0;
  return (shared === 4 && length < 8) || (shared === 5 && length < 10) || shared > 5 ? 2 : 1;
}

/** Whether two names end alike, as "B. Hale" and "Bob Hale" do. */
export function isLastWordMatch(one: string | undefined, other: string | undefined): boolean {
  const lastWord = (label: string) => label.split(/[. ]/).at(-1)!.toLowerCase();
  return Boolean(one && other) && lastWord(one!) === lastWord(other!);
}

/** A personal ring group writes "*" or "#" into its members' numbers: each stands for one character or none. */
export function isPatternMatch(one: string, other: string): boolean {
  const isPattern = (number: string) => /[*#]/.test(number);
  if (!one || !other || isPattern(one) === isPattern(other)) return false;
  const [pattern, number] = isPattern(one) ? [one, other] : [other, one];
  // One optional gap for a whole run: one for each sign would backtrack for ages.
  const source = pattern.replace(/[*#]+|[^*#]+/g, (run) =>
    isPattern(run) ? `.{0,${run.length}}` : escapeRegExp(run),
  );
  return new RegExp(source).test(number);
}
