import { setTimeout as pause } from 'node:timers/promises';
import { chromium, type Page } from 'playwright-core';
import { deploymentOf } from '../../dev/servers/company/company.ts';
import type { Person } from '../../dev/servers/company/people.ts';
import { fullCompany, startCompany, type Running, type StartOptions } from '../../dev/servers/start.ts';
import { watchCalls } from '../../test/calls-in-reach.ts';
import { disableWhatChanges } from '../../test/unseen-changes.ts';
import { logIn, phoneScreens } from '../../test/visit.ts';
import { voiceArgs } from '../../test/voice.ts';
import type { globals } from '../../www/app/globals.ts';
import type { Measurement } from '../bench.ts';
import { buildPage, buildShell } from '../build.ts';
import { ensureChromium, everyHostAt, lean } from '../chromium.ts';

/** The page's window, for the types of functions that are sent there. */
export type App = typeof globals;

/** Ann's app and the company around it. */
export interface Desk {
  page: Page;
  servers: Running;
  ann: Person;
  /** Errors that nobody in the page has caught. */
  uncaught: string[];
}

/** How long to wait at most, in ms. */
const PATIENCE = 60_000;
const FIRST_SYNC = 180_000;

/** Opens the released page in the whole company, with the addresses of production. Nothing is loaded yet. */
export async function withDesk<T>(options: StartOptions, use: (desk: Desk) => Promise<T>): Promise<T> {
  await buildPage();
  if (options.shell) await buildShell();
  const selfDeployment = options.shell ? 'everybody' : 'nobody';
  const servers = await startCompany({
    ...fullCompany,
    chat: 'both',
    secure: true,
    selfDeployment,
    ...options,
  });
  const args = [...lean, ...voiceArgs, ...everyHostAt(servers.port)];
  const browser = await chromium.launch({ executablePath: await ensureChromium(), args });
  try {
    const screen = phoneScreens[options.platform ?? 'browser'] ?? { viewport: { width: 1440, height: 900 } };
    const page = await browser.newPage({ ...screen, reducedMotion: 'reduce' });
    page.setDefaultTimeout(PATIENCE);
    await watchCalls(page.context());
    await page.addInitScript(disableWhatChanges);
    const uncaught: string[] = [];
    page.on('pageerror', (error) => uncaught.push(error.stack || String(error)));
    // The compiler adds calls of `__name`, also in functions that are sent to the page.
    await page.addInitScript('window.__name = (named) => named; window.app = window');
    return await use({ page, servers, ann: servers.company.names.get('ann')!, uncaught });
  } finally {
    await browser.close();
    await servers.close();
  }
}

export const ADDRESS = 'https://uc.test/';

/** Accepts the terms, logs in and skips the tour. */
export async function enter({ page, servers, ann }: Desk): Promise<void> {
  await page.goto(ADDRESS);
  // On a Mac, the user has accepted the terms while installing.
  if (!(await page.evaluate('build.osx'))) await page.getByRole('button', { name: 'Accept' }).click();
  if (await page.evaluate(`'shell' in window`)) {
    await page.getByLabel('Enter Authentication Key').fill(deploymentOf(servers.company, ann).code);
    await page.keyboard.press('Enter');
  } else {
    await logIn(page, ann.login);
  }
  await page.locator('.maindiv').first().waitFor();
  if (!(await page.evaluate('USER.isBasicUser()'))) await page.locator('.wt-ftue').press('Escape');
}

/** Enters, and waits until the lists are there and the softphone is registered. */
export async function signIn(desk: Desk): Promise<void> {
  const { page } = desk;
  await enter(desk);
  await until(page, 'Ferrun.isSyncDone() && CONTACTS.isSyncDone()', FIRST_SYNC);
  if (!(await page.evaluate(`'shell' in window`))) await switchSoftphoneOn(page);
  await until(page, 'PSP.isPSPReady()');
}

/** A browser's is off at first. */
export async function switchSoftphoneOn(page: Page): Promise<void> {
  await page.evaluate(`
    settings.selectedSipIndex = 0;
    SETTINGS.set('general.use_softphone', true);
    void PSP.enablePSPStack(true, true);
  `);
}

/** Whether the answer becomes true in time. If asking fails, it is repeated. */
export async function comesTrue(question: () => unknown, patience = PATIENCE): Promise<boolean> {
  const end = performance.now() + patience;
  const ask = async () => question();
  while (!(await ask().catch(() => false))) {
    if (performance.now() > end) return false;
    await pause(20);
  }
  return true;
}

/** Waits in the page for a condition. The page's content policy forbids Playwright's way of waiting. */
export async function until(page: Page, question: string, patience = PATIENCE): Promise<void> {
  if (!(await comesTrue(() => page.evaluate(question), patience)))
    throw new Error(`It never came true: ${question}`);
}

export async function showPage(page: Page, pageName: string): Promise<void> {
  await page.evaluate(`kivo.app.sendBroadcastMessage({ name: 'showPage', pageName: '${pageName}' })`);
}

/** A measurement of faults, whose limit is 0. Each different one is printed, as the number alone would not help. */
export function faults(what: string, found: string[]): Measurement {
  for (const fault of [...new Set(found)].slice(0, 20)) console.log(`${what}: ${fault}`);
  return { what, took: found.length, target: 0, unit: 'x' };
}
