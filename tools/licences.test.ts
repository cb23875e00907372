import { expect, test } from 'vitest';
import { licences } from './licences.ts';

test('the licences of shipped libraries are included, those of development tools aren’t', async () => {
  const texts = await licences();
  const textOf = (name: string) => texts.find((text) => text.startsWith(`${name} `));
  for (const name of ['lit', 'jssip', 'ol']) expect(textOf(name)).toMatch(/copyright/i);
  expect(textOf('axe-core')).toBeUndefined();
});
