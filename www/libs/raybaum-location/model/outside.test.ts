import { expect, test } from 'vitest';
import { timeOf } from './outside.ts';

const noon = Date.UTC(2026, 0, 5, 12);

test.each([
  ['2026-01-05T12:00:00.000Z', noon],
  ['2026-01-05T07:00:00-05:00', noon],
  ['2026-01-05T12:00:00', noon],
  [noon, noon],
  [String(noon / 1000), noon],
  ['soon', 0],
  [null, 0],
])('%s is the time %s', (written, wanted) => {
  const own = process.env.TZ;
  process.env.TZ = 'America/New_York';
  try {
    expect(timeOf(written)).toBe(wanted);
  } finally {
    process.env.TZ = own;
  }
});
