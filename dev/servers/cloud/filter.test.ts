import { expect, test } from 'vitest';
import { filterOf } from './filter.ts';

const record = {
  name: "Ann's",
  stream: false,
  createdOn: '2026-01-05T09:00:00.000Z',
  participant: [{ userId: 'u1' }, { userId: 'u2' }],
  message: [{ createdOn: '2026-01-05T09:00:00.000Z' }],
};
const time = Date.parse(record.createdOn);

test.each([
  ["name eq 'Ann''s' and stream eq false", true],
  ["createdOn gt '2026-01-05T08:59:59Z' and createdOn lt '2026-01-05T09:00:00.000Z'", false],
  [
    `message/any(m:m/createdOn gt ${time - 1}) and stream eq false and participant/any(p:p/userId eq 'u2')`,
    true,
  ],
  [`message/any(m:m/createdOn gt ${time})`, false],
  ["(stream eq true or name ne 'Bob') and participant/any(p:p/userId eq 'u3')", false],
])('%s is %s', (filter, fits) => {
  expect(filterOf(filter)(record)).toBe(fits);
});

test.each(['name', 'name eq', "name is 'x'", "name eq 'x' and", "(name eq 'x'", "name eq 'x' )"])(
  '%s is refused',
  (filter) => {
    expect(() => filterOf(filter)).toThrow();
  },
);
