import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { globals } from '../www/app/globals.ts';
import { useBrowser } from './browser.ts';
import { useCompany } from './company.ts';

// As a phone's page, since one in a plain browser doesn't ask whether its server can be reached.
const company = useCompany({ platform: 'android' });
const browser = useBrowser(company.browserArgs);
let page: Page;

beforeEach(async () => {
  page = await browser.newPage();
  await page.goto(company.address);
  await page.getByRole('button', { name: 'Accept' }).waitFor();
  await page.evaluate(() => {
    const { COMMS, SETTINGS } = globalThis as unknown as typeof globals;
    const account = { server_ip: 'uc.test', user_name: 'ann', password: 'pw1' };
    for (const name of ['server_ip', 'user_name', 'password'] as const) {
      SETTINGS.set(`accounts.name_of_account.zam.${name}`, account[name]);
    }
    COMMS.setServer('uc.test', 'ann', 'pw1');
  });
});
afterEach(() => company.servers.troubles.end());

const arrivals = (name: string) => company.servers.arrivals.of(name);

test('a request is on its way before the page gets busy, and no sync holds it up', async () => {
  const release = company.servers.troubles.make({ at: 'synchronizeDirectoryContacts', hold: true });
  const busyUntil = await page.evaluate(async () => {
    const { SERVICES } = globalThis as unknown as typeof globals;
    void SERVICES.getChangedContacts('', true);
    void SERVICES.getContacts(['c101'], true);
    void SERVICES.getCurrentStatus();
    const end = performance.timeOrigin + performance.now() + 1000;
    await Promise.resolve();
    while (performance.timeOrigin + performance.now() < end);
    return end;
  });
  expect(arrivals('getCurrentStatus')[0]!.time.getTime()).toBeLessThan(busyUntil);
  expect(arrivals('getDirectoryContacts')).toEqual([]);
  release();
  await expect.poll(() => arrivals('getDirectoryContacts')).toHaveLength(1);
});

/** Asks for the statuses, and gives the caller's result. */
const ask = () =>
  page.evaluate(() => {
    const { SERVICES } = globalThis as unknown as typeof globals;
    return SERVICES.getStatuses().then(
      () => 'statuses',
      ({ errorType, data }) => [errorType, data?.status],
    );
  });

test('a server may break off, be gone or say nothing: the caller hears of it and the page goes on', async () => {
  const { troubles, stop, listen } = company.servers;
  // All attempts fail, as the browser itself repeats a request if a kept connection breaks.
  troubles.make({ at: 'getStatuses', cut: true });
  expect(await ask()).toEqual([-2, 0]);
  troubles.end();

  await page.clock.install();
  troubles.make({ at: 'getStatuses', silent: true, times: 1 });
  const before = arrivals('getStatuses').length;
  const silence = ask();
  await expect.poll(() => arrivals('getStatuses').length).toBe(before + 1);
  await page.clock.runFor(30_000);
  expect(await silence).toEqual([-4, undefined]);

  await stop();
  expect(await ask()).toEqual([-2, 0]);
  await listen();
  expect(await ask()).toBe('statuses');
});

test('a broken document is a reply that cannot be read', async () => {
  const body = '<r><conferenceServerData><hostName>conf.te';
  company.servers.troubles.make({ at: 'POST /kvt/ws/commands/collab', answer: { body } });
  const failure = await page.evaluate(() => {
    const { SERVICES } = globalThis as unknown as typeof globals;
    return SERVICES.getZebServerInfo().catch(({ errorType, data }) => ({ errorType, data }));
  });
  expect(failure).toEqual({ errorType: -1, data: body });
});

test('the start learns whether its server can be reached', async () => {
  const { troubles, stop, listen } = company.servers;
  const probe = () =>
    page.evaluate(() => {
      const { COMMS } = globalThis as unknown as typeof globals;
      return COMMS.checkServerConnection(0).catch((hasNetwork) => ({ hasNetwork }));
    });
  expect(await probe()).toBe('OK');
  const answers = [
    { status: 500, outcome: 'REQUEST_ERROR' },
    { status: 503, outcome: { hasNetwork: true } },
  ];
  for (const { status, outcome } of answers) {
    const end = troubles.make({ at: 'getServerInfo', answer: { status } });
    expect(await probe()).toEqual(outcome);
    end();
  }
  await stop();
  expect(await probe()).toEqual({ hasNetwork: true });
  await page.context().setOffline(true);
  expect(await probe()).toEqual({ hasNetwork: false });
  await listen();
});
