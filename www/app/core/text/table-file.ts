import type { LocaleTable } from '../locale.ts';

const LISTS = [
  'Alphabet',
  'DaysAbbrev',
  'DaysFull',
  'DaysShort',
  'MonthsFull',
  'MonthsShort',
  'ShortAlphabet',
] as const;

const BLANKS = /(?:\s|\/\/.*)*/y;
const NAME = /[A-Za-z_]\w*/y;
/** A quoted text in single quotes, double quotes or backquotes. Only backquotes may span several lines. */
const QUOTED = /'([^'\\\n]*(?:\\.[^'\\\n]*)*)'|"([^"\\\n]*(?:\\.[^"\\\n]*)*)"|`([^`\\]*(?:\\.[^`\\]*)*)`/y;
const ESCAPE = /\\(?:u([\dA-Fa-f]{4})|(.))/g;
const ESCAPED: Record<string, string> = { n: '\n', r: '\r', t: '\t', b: '\b', f: '\f' };

/**
 * Reads a language's table file: comments and `Locale = { S: { key: 'text', … }, Alphabet: […], … }`. The
 * syntax is a script's, but nothing is run. A broken file throws an error that names the line.
 */
export function readTable(file: string): LocaleTable {
  let at = 0;

  const match = (pattern: RegExp): RegExpExecArray | null => {
    pattern.lastIndex = at;
    const found = pattern.exec(file);
    if (found) at = pattern.lastIndex;
    return found;
  };
  const fail = (expected: string): never => {
    const line = file.slice(0, at).split('\n').length;
    const found = file.slice(at, at + 20).split('\n')[0];
    throw new SyntaxError(`line ${line}: ${expected} expected before "${found}"`);
  };
  /** Skips the sign if it comes next, and answers whether it did. */
  const takes = (sign: string): boolean => {
    match(BLANKS);
    if (!file.startsWith(sign, at)) return false;
    at += sign.length;
    return true;
  };
  const take = (sign: string): void => {
    if (!takes(sign)) fail(`"${sign}"`);
  };

  const quoted = (): string => {
    match(BLANKS);
    const [, single, double, back] = match(QUOTED) ?? fail('a quoted text');
    return (single ?? double ?? back ?? '').replace(ESCAPE, (_, code?: string, sign = '') =>
      code ? String.fromCharCode(parseInt(code, 16)) : (ESCAPED[sign] ?? sign),
    );
  };
  /** A text, which may be written in pieces joined by plus signs. */
  const text = (): string => {
    let whole = quoted();
    while (takes('+')) whole += quoted();
    return whole;
  };
  const name = (): string => {
    match(BLANKS);
    return match(NAME)?.[0] ?? quoted();
  };
  /** Reads elements separated by commas. A comma may also follow the last one. */
  const elements = (open: string, close: string, element: () => void): void => {
    take(open);
    while (!takes(close)) {
      element();
      if (!takes(',')) {
        take(close);
        return;
      }
    }
  };
  const list = (): string[] => {
    const texts: string[] = [];
    elements('[', ']', () => texts.push(text()));
    return texts;
  };
  const record = <Value>(value: (key: string) => Value): Record<string, Value> => {
    // Without a prototype: some keys are put together at run time, and must not find an object's own members.
    const members: Record<string, Value> = Object.create(null);
    elements('{', '}', () => {
      const key = name();
      take(':');
      members[key] = value(key);
    });
    return members;
  };

  take('Locale');
  take('=');
  const table = record((member) => (member === 'S' ? record(text) : list()));
  takes(';');
  match(BLANKS);
  if (at < file.length) fail('the end');
  for (const member of ['S', ...LISTS]) if (!table[member]) fail(member);
  return table as unknown as LocaleTable;
}
