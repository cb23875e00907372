/*
 * Pins down how a request's address is put together: the service's host, the path with its values
 * filled in, and the query. The cases are mostly tables of input and exact expected text, so a
 * change in escaping or order shows up here.
 */
import { expect, test } from 'vitest';
import { fillPath, requestAddress, serviceAddress } from './address.ts';

// The cloud is matched without regard to case and written in lower case, but the stage is
// case-sensitive: "live" adds nothing to the host, while "Live" gives "chat-Live".
test.each([
  ['public', 'live', 'https://chat.api.test/2017-09-01'],
  ['PUBLIC', 'Live', 'https://chat-Live.api.test/2017-09-01'],
  ['EU', 'dev', 'https://chat-dev.eu.api.test/2017-09-01'],
])('cloud %s and stage %s make %s', (cloud, stage, address) => {
  expect(serviceAddress('chat', '2017-09-01', { cloud, stage, domain: 'api.test' })).toBe(address);
});

// A "%" is escaped too, so "%2F" becomes "%252F" and can't turn into a slash. The number 0 is a
// value, not a gap.
test.each([
  ['ann.lee+x@uc.test', '/users/ann.lee+x@uc.test/photo'],
  ['a/b?c#d%2F\\ü', '/users/a%2Fb%3Fc%23d%252F%5C%C3%BC/photo'],
  ['', '/users//photo'],
  [0, '/users/0/photo'],
])('the value %j stays within its segment', (userId, path) => {
  expect(fillPath('/users/{userId}/photo', { userId })).toBe(path);
});

// URL parsers resolve dot segments, even when written as "%2e" or set off by backslashes, so such
// a path would reach another resource.
test.each(['/users/../photo', '/users/.', '/recordings/%2e%2E', '/a\\..\\b'])(
  '%s is not asked for',
  (path) => {
    expect(() => requestAddress('https://x/v1', path)).toThrow('segment');
  },
);

// Null and NaN leave an empty value, whereas undefined drops the pair.
test.each([
  ['nothing', {}, {}, ''],
  ['what is typed, whole', { $search: 'R&D #1, 100%' }, {}, '?$search=R%26D %231, 100%25'],
  ['escapes of a next link as they are', { $skipToken: 'bz00MA%3D%3D' }, {}, '?$skipToken=bz00MA%3D%3D'],
  [
    'null, numbers and truth values',
    { a: null, b: 0, c: false, d: NaN, e: undefined },
    {},
    '?a=&b=0&c=false&d=',
  ],
  ['a pair for each item', { items: ['a', 'b'] }, {}, '?items=a&items=b'],
  ['the later value in the earlier place', { $top: 100, $skip: 1 }, { $top: 5 }, '?$top=5&$skip=1'],
])('a query holds %s', (_, query, later, text) => {
  expect(requestAddress('https://x/v1', '/items', query, later)).toBe(`https://x/v1/items${text}`);
});

test('a path may bring a query of its own', () => {
  expect(requestAddress('https://x', '/r?$expand=a%26b&$top=1', { $top: 2 })).toBe(
    'https://x/r?$expand=a%26b&$top=2',
  );
});
