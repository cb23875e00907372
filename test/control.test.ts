import { afterAll, beforeAll, expect, test } from 'vitest';
import { startCompany, type Running } from '../dev/servers/start.ts';
import { ask, Device } from '../dev/servers/strict-client.ts';
import { useBrowser } from './browser.ts';

const browser = useBrowser();
let company: Running;
let device: Device;

beforeAll(async () => {
  company = await startCompany({ people: 300 });
  device = await new Device(company.port).start();
});
afterAll(async () => {
  device.close();
  await company.close();
});

test('the control page shows who is there and has a hand in what happens', async () => {
  const page = await browser.newPage();
  await page.goto(`http://localhost:${company.port}/control`);
  const section = (name: string) =>
    page.locator('section').filter({ has: page.getByRole('heading', { name }) });

  await expect.poll(() => section('Connected').textContent()).toContain('Ann Reed');
  await page.getByLabel('What').first().selectOption('Groups changed');
  await page.getByRole('button', { name: 'Send' }).click();
  expect(await device.take({ command: 2007 })).toMatchObject({ source: 'notif' });

  await page.getByLabel('Find people').fill('bob');
  await page.getByRole('button', { name: /Bob Hale/ }).click();
  await page.getByLabel('Status').last().selectOption('Do not disturb');
  await page.getByPlaceholder('Write to ann').fill('Hello');
  await page.getByRole('button', { name: 'Write' }).click();
  expect((await device.take({ service: 'chatMessage' })).message).toMatchObject({ message: 'Hello' });
  await expect.poll(() => company.company.names.get('bob')!.now.statusId).toBe(4);
  await page.getByRole('button', { name: 'Done' }).click();

  await page.getByLabel('Where').fill('service');
  await page.locator('#trouble select[name=kind]').selectOption('The connection breaks');
  await page.getByRole('button', { name: 'Begin' }).click();
  await expect.poll(() => section('Make trouble').textContent()).toContain('Connections break: service');
  await expect(ask(company.port, 'GET /version.json')).rejects.toThrow('socket hang up');
  await page.getByRole('button', { name: 'End', exact: true }).click();
  await expect.poll(() => company.troubles.list()).toEqual([]);

  const arrived = section('Arrived').getByRole('listitem').filter({ hasText: 'proxy attach' });
  await arrived.locator('summary').click();
  expect(await arrived.textContent()).toContain('"passwd": "…"');
});

test('only the machine’s own user reaches the control', async () => {
  const act = (headers: Record<string, string>) =>
    ask(company.port, 'POST /control/dropLinks', {
      headers: { host: `localhost:${company.port}`, 'content-type': 'application/json', ...headers },
      body: {},
    });
  expect((await act({ origin: 'https://elsewhere.test' })).status).toBe(403);
  expect((await act({ 'content-type': 'text/plain' })).status).toBe(403);
  expect((await act({ host: 'elsewhere.test' })).status).toBe(403);
  expect(device.isClosed).toBe(false);
  expect((await act({ origin: `http://localhost:${company.port}` })).status).toBe(200);
  await expect.poll(() => device.isClosed).toBe(true);
});
