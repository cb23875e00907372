import { badRequest } from './wire.ts';

type Test = (record: object) => boolean;
type Scope = (field: string) => string;

const comparisons: Record<string, (a: Comparable, b: Comparable) => boolean> = {
  eq: (a, b) => a === b,
  ne: (a, b) => a !== b,
  lt: (a, b) => a < b,
  le: (a, b) => a <= b,
  gt: (a, b) => a > b,
  ge: (a, b) => a >= b,
};
type Comparable = string | number | boolean;

/** The test that an OData filter stands for: comparisons, "and", "or", brackets and `list/any(x:…)`. */
export function filterOf(text: string): Test {
  const tokens: string[] = text.match(/'(?:[^']|'')*'|[()]|[^\s()']+/g) ?? [];
  const next = () => tokens.shift() ?? '';
  const expect = (token: string) => {
    if (next() !== token) throw badRequest(`The filter misses "${token}"`);
  };

  function either(scope: Scope): Test {
    const tests = [both(scope)];
    while (tokens[0] === 'or') tests.push((next(), both(scope)));
    return (record) => tests.some((test) => test(record));
  }
  function both(scope: Scope): Test {
    const tests = [term(scope)];
    while (tokens[0] === 'and') tests.push((next(), term(scope)));
    return (record) => tests.every((test) => test(record));
  }
  function term(scope: Scope): Test {
    const field = next();
    if (field === '(') return closed(either(scope));
    if (field.endsWith('/any')) return anyOf(field.slice(0, -'/any'.length));
    const compare = comparisons[next()];
    if (!compare || !tokens.length) throw badRequest(`The filter compares "${field}" with nothing`);
    const value = literal(next());
    return (record) => compare(comparable((record as Record<string, unknown>)[scope(field)]), value);
  }
  function anyOf(list: string): Test {
    expect('(');
    // "m:m/createdOn" gives the item a name, and then begins the test.
    const [, item, rest] = /^(\w+):(.*)$/.exec(next()) ?? [];
    if (!item) throw badRequest('The filter names no item for any()');
    if (rest) tokens.unshift(rest);
    const test = closed(either((field) => field.replace(`${item}/`, '')));
    return (record) => ((record as Record<string, object[]>)[list] ?? []).some(test);
  }
  function closed(test: Test): Test {
    expect(')');
    return test;
  }

  const test = either((field) => field);
  if (tokens.length) throw badRequest(`The filter goes on with "${tokens.join(' ')}"`);
  return test;
}

function literal(token: string): Comparable {
  if (token.startsWith("'")) return comparable(token.slice(1, -1).replaceAll("''", "'"));
  if (token === 'true' || token === 'false') return token === 'true';
  return comparable(Number.isNaN(Number(token)) ? token : Number(token));
}

/** A value for comparisons. Times become ms, so that they can be written in different ways. */
function comparable(value: unknown): Comparable {
  if (typeof value === 'string' && /^\d{4}-\d\d-\d\dT/.test(value)) return Date.parse(value);
  return typeof value === 'number' || typeof value === 'boolean' ? value : String(value ?? '');
}
