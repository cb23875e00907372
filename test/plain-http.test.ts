import { logIn } from './visit.ts';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startCompany, type Running } from '../dev/servers/start.ts';
import type { globals } from '../www/app/globals.ts';
import { useBrowser } from './browser.ts';

const browser = useBrowser();
let running: Running;
beforeAll(async () => {
  running = await startCompany();
});
afterAll(() => running.close());

test('a debug page over plain http keeps to its own host, also for a lost password', async () => {
  const host = `localhost:${running.port}`;
  const page = await browser.newPage();
  await page.goto(`http://${host}/`);
  const failure = await page.evaluate(async (own) => {
    const { COMMS, SERVICES } = globalThis as unknown as typeof globals;
    COMMS.setServer(own, 'ann', 'pw1');
    await SERVICES.getStatuses();
    await COMMS.passReset('ann', own);
    return COMMS.passReset('x</login><login>ann', own).catch((text) => text);
  }, host);
  expect(running.company.mails.map(({ to }) => to)).toEqual(['ann@uc.test']);
  expect(failure).toContain('Unknown login');
});

test('a person’s own host has them filled in, until somebody else has logged in there', async () => {
  const page = await browser.newPage();
  await page.goto(`http://bob.localhost:${running.port}/`);
  await page.getByRole('button', { name: 'Accept' }).click();
  const name = page.getByLabel('Enter Email or Login ID');
  await expect.poll(() => name.inputValue()).toBe('bob');
  await logIn(page, 'ann');
  await page.getByRole('button', { name: 'Ann Reed' }).waitFor();
  await page.evaluate('SETTINGS.save()');
  await page.reload();
  await expect.poll(() => name.inputValue()).toBe('ann');
  expect(await page.getByLabel('Password').inputValue()).toBe('');
});
