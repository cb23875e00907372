import { expect, test } from 'vitest';
import { createRealUUID } from './uuid.ts';

test('identifiers are of version 4 and differ', () => {
  const ids = Array.from({ length: 50 }, createRealUUID);
  for (const id of ids)
    expect(id).toMatch(/^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/);
  expect(new Set(ids).size).toBe(50);
});
