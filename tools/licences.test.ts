import { expect, test } from 'vitest';
import { licences } from './licences.ts';

test('a library that ships comes with its licence, and one that only helps doesn’t come at all', async () => {
  const texts = await licences();
  const textOf = (name: string) => texts.find((text) => text.startsWith(`${name} `));
  for (const name of ['lit', 'jssip', 'ol']) expect(textOf(name)).toMatch(/copyright/i);
  expect(textOf('axe-core')).toBeUndefined();
});
