import { expect, test } from 'vitest';
import { loadScript } from './own-files.ts';

test('a script of the app runs once it has loaded', async () => {
  await loadScript('/node_modules/linkifyjs/dist/linkify.min.js');
  expect(globalThis).toHaveProperty('linkify');
});

test('a script that can’t be had, or isn’t the app’s, is refused', async () => {
  await expect(loadScript('')).rejects.toThrow();
  await expect(loadScript('missing/script.js')).rejects.toThrow('missing/script.js');
  await expect(loadScript('https://elsewhere.example/script.js')).rejects.toThrow('not the app');
  expect(document.querySelector('script[src*="script.js"]')).toBeNull();
});
