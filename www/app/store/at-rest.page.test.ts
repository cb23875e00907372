import { expect, test } from 'vitest';
import { seal, unseal } from './at-rest.ts';

test('the same secret never looks the same twice', async () => {
  const [one, other] = [await seal('secret'), await seal('secret')];
  expect(one.iv).not.toBe(other.iv);
  expect(one.data).not.toBe(other.data);
  expect([await unseal(one), await unseal(other)]).toEqual(['secret', 'secret']);
});
