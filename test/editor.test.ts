import { beforeAll, expect, test } from 'vitest';
import { servePage } from '../dev/page-server.ts';
import { buildGallery } from '../tools/build.ts';
import { useBrowser } from './browser.ts';

const browser = useBrowser();
beforeAll(() => buildGallery());

/** The native side of a phone. It records what the page reports. */
const nativeSide = `
  globalThis.told = [];
  globalThis.HtmlEditor = {
    updateButtonStatus: (status, caret) => told.push([status, caret]),
    showIME: (show) => told.push(show),
  };
`;

test('the native side formats the text and hears what is on at the caret', async () => {
  const server = await servePage();
  const page = await browser.newPage({ viewport: { width: 390, height: 600 } });
  await page.addInitScript(nativeSide);
  await page.goto(`${server.url}editor/index.html`);
  /** Runs a command, and gives what the native side was told before the command returned. */
  const run = (command: string) => page.evaluate(`told = []; mx_editor.${command}; told`);

  // Without a selection, there is no block to turn into a heading.
  expect(await run("execCommand('h1')")).toEqual([]);
  expect(await run('init()')).toEqual([true]);

  // Each time, the page reports the active formats and then hides the keyboard. A web view also counts the format
  // that a block has by itself.
  await page.keyboard.type('Agenda');
  for (const [key, name, status] of [
    ['End', 'h1', 'bold,justifyLeft,h1'],
    ['Control+A', 'italic', 'bold,italic,justifyLeft,h1'],
    // Only the innermost element counts, which is the italic text.
    ['End', 'h1', 'bold,italic,justifyLeft,h1'],
    ['Control+A', 'italic', 'bold,justifyLeft,h1'],
    ['End', 'h1', 'justifyLeft,p'],
    ['End', 'insertUnorderedList', 'insertUnorderedList,justifyLeft,p'],
  ] as const) {
    await page.keyboard.press(key);
    expect(await run(`execCommand('${name}')`)).toEqual([[status, 6], false]);
  }
  await page.keyboard.type('!');
  expect(await page.locator('li').innerText()).toBe('Agenda!');

  // The soft keyboard covers half of the window. The browser may then scroll in any way.
  for (let line = 0; line < 40; line++) await page.keyboard.press('Enter');
  await page.evaluate('told = []');
  await page.keyboard.press('ArrowUp');
  await page.waitForFunction('told.length');
  const place = () => page.evaluate('scrollY');
  const before = await place();
  expect(before).toBeGreaterThan(200);
  await page.evaluate('scrollTo(0, 0)');
  await page.setViewportSize({ width: 390, height: 300 });
  await expect.poll(place).toBe(before);
  await server.close();
});

test('the gallery plays the native side', async () => {
  const server = await servePage();
  const page = await browser.newPage();
  await page.goto(`${server.url}gallery.html#editor`);
  await page.frameLocator('iframe').locator('body[contenteditable]').click();
  await page.keyboard.type('Hello');
  const list = page.getByRole('button', { name: 'List', exact: true });
  await list.click();
  await expect.poll(() => list.getAttribute('aria-pressed')).toBe('true');
  expect(await page.frameLocator('iframe').locator('li').innerText()).toBe('Hello');
  await server.close();
});
