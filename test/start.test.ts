import { afterAll, beforeAll, expect, test } from 'vitest';
import { servePage } from '../dev/page-server.ts';
import { useBrowser } from './browser.ts';

const browser = useBrowser();
let server: Awaited<ReturnType<typeof servePage>>;

beforeAll(async () => {
  server = await servePage();
});
afterAll(() => server.close());

test('the page runs its scripts under its own content policy', async () => {
  const page = await browser.newPage();
  await page.goto(server.url);
  expect(await page.title()).toBe('Dravix');
  expect(await page.evaluate('kivo.v')).toEqual({ w: 0, h: 0 });
});
