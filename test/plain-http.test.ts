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
