import { deploymentOf } from '../dev/servers/company/company.ts';
import type { BrowserContextOptions, Locator, Page } from 'playwright-core';
import { expect } from 'vitest';
import type { Platform } from '../dev/page-server.ts';
import { iphoneAgent, phoneAgent } from '../tools/chromium.ts';
import { overEnglish } from '../tools/tables.ts';
import { chooseLanguage } from '../www/app/core/language.ts';
import { en } from '../www/lang/en.ts';
import { translations } from '../www/lang/translations.ts';
import type { useBrowser } from './browser.ts';
import type { useCompany } from './company.ts';

export const phoneScreen = { viewport: { width: 390, height: 844 }, hasTouch: true, userAgent: phoneAgent };

/** The texts of the app in a browser with this locale. */
export function textsFor(locale = 'en') {
  const translation = translations[chooseLanguage(locale.split('-'), Object.keys(translations))];
  return translation ? overEnglish(translation).S : en.S;
}

export const phoneScreens: Partial<Record<Platform, BrowserContextOptions>> = {
  android: phoneScreen,
  ios: { ...phoneScreen, userAgent: iphoneAgent },
};

interface Visit extends BrowserContextOptions {
  /** Called before the page loads, to install a clock, a script or a listener. */
  prepare?(page: Page): Promise<unknown> | void;
  /** Whether to leave the newcomers' tour open. */
  keepsTour?: boolean;
}

/**
 * Opens the app in a new browser profile and logs the person in, as they would on the company's platform: in a
 * browser by name and password, otherwise with their deployment code.
 */
export async function openAs(
  company: ReturnType<typeof useCompany>,
  browser: ReturnType<typeof useBrowser>,
  login = 'ann',
  { prepare, keepsTour, ...options }: Visit = {},
): Promise<Page> {
  const person = company.servers.company.names.get(login)!;
  const page = await browser.newPage({ ...phoneScreens[company.platform], ...options });
  const S = textsFor(options.locale);
  await prepare?.(page);
  await page.goto(company.address);
  // On a Mac, the user has accepted the terms while installing.
  if (company.platform !== 'osx') await press(page.getByRole('button', { name: S.Accept }));
  if (company.platform === 'browser') await logIn(page, login, person.password, S);
  else await enterCode(page, deploymentOf(company.servers.company, person), S);
  await page
    .getByRole('button', { name: `${person.firstName} ${person.lastName}` })
    .first()
    .waitFor();
  if (!keepsTour) await skipTour(page);
  return page;
}

/** Closes the tour that greets newcomers. Users with the smallest profile have none. */
export async function skipTour(page: Page): Promise<void> {
  await page.locator('.maindiv').first().waitFor();
  if (await page.evaluate('USER.isBasicUser()')) return;
  // By an event on the tour itself: a question may lie over it and take the Escape key, or a call may hide it.
  const skip = `document.querySelector('.wt-ftue')?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))`;
  const isOver = () => page.evaluate(`${skip}; settings.ftueComplete && SETTINGS.get('seenWalkthrough.9_7')`);
  await expect.poll(isOver, { timeout: 30_000 }).toBeTruthy();
  // Saved, so that the tour isn't back after a restart.
  await page.evaluate('SETTINGS.save()');
}

/** Opens the browser's sign-in page and accepts the terms. With `clock`, the test controls the page's time. */
export async function openSignIn(
  company: ReturnType<typeof useCompany>,
  browser: ReturnType<typeof useBrowser>,
  clock = false,
): Promise<Page> {
  const page = await browser.newPage();
  if (clock) await page.clock.install();
  await page.goto(company.address);
  await page.getByRole('button', { name: 'Accept' }).click();
  return page;
}

/** Logs in on the browser's sign-in page. */
export async function logIn(page: Page, user: string, password = 'pw1', S = en.S): Promise<void> {
  const name = page.getByLabel(S.EnterEmailLoginId);
  await name.fill(user);
  await name.press('Enter');
  await page.getByLabel(S.Password).fill(password);
  await page.keyboard.press('Enter');
}

export async function enterCode(
  page: Page,
  { code, pin }: ReturnType<typeof deploymentOf>,
  S = en.S,
): Promise<void> {
  await page.getByLabel(S.EnterAuthenticationCode).fill(code);
  await press(page.getByRole('button', { name: S.Login }));
  if (!pin) return;
  await page.getByLabel(S.EnterPIN).fill(pin);
  await page.keyboard.press('Enter');
}

/** Taps the logo until a phone asks for the server, a name and a password. */
export async function openManualLogin(page: Page): Promise<void> {
  // Before its first page is there, the login ignores taps.
  await page.getByLabel('Enter Authentication Key').waitFor();
  for (let time = 0; time < 3; time++) await press(page.locator('.gate-brand img'));
}

/**
 * Waits until a press counts for this: until no page of the app is moving, as presses are ignored before, and until
 * somebody could have seen where a list's rows or a conversation's messages have moved.
 */
export async function atRest(what: Locator): Promise<Locator> {
  await what.waitFor();
  await expect.poll(() => what.page().evaluate('!window.kivo || kivo.app.userInputEnabled')).toBe(true);
  await expect.poll(() => what.evaluate((element) => element.closest('[data-moved]'))).toBe(null);
  return what;
}

/** Taps on a touch screen, otherwise clicks, once that counts. */
export async function press(what: Locator, position?: { x: number; y: number }): Promise<void> {
  const page = (await atRest(what)).page();
  if (await page.evaluate('navigator.maxTouchPoints')) await what.tap({ position });
  else await what.click({ position });
}

/** The middle of something once it rests, for presses by its place. */
export async function middleOf(what: Locator): Promise<{ x: number; y: number }> {
  const { x, y, width, height } = (await (await atRest(what)).boundingBox())!;
  return { x: x + width / 2, y: y + height / 2 };
}

/** Taps twice within 100 ms by the events' own time, the second time once the first has shown its effect on `there`. */
export async function tapTwice(page: Page, point: { x: number; y: number }, there: Locator): Promise<void> {
  const screen = await page.context().newCDPSession(page);
  await expect.poll(() => page.evaluate('kivo.app.userInputEnabled')).toBe(true);
  // Of what has just changed by itself, no tap would count.
  await expect.poll(() => page.locator('[data-changed]').count()).toBe(0);
  await page.evaluate(() => {
    const hear = () => Object.assign(window, { isTapped: true });
    addEventListener('click', hear, { capture: true, once: true });
    Object.assign(window, { isTapped: false });
  });
  const start = Date.now();
  for (const ms of [0, 80]) {
    for (const type of ['touchStart', 'touchEnd'] as const) {
      const touchPoints = type === 'touchStart' ? [point] : [];
      await screen.send('Input.dispatchTouchEvent', { type, touchPoints, timestamp: (start + ms) / 1000 });
    }
    // A busy browser sends the click later than the next touch.
    await expect.poll(() => page.evaluate('isTapped')).toBe(true);
    await there.evaluate((element) =>
      Promise.allSettled(element.getAnimations({ subtree: true }).map(({ finished }) => finished)),
    );
  }
}

/** Presses a phone's back key, also when no page is moving. */
export async function pressBack(page: Page): Promise<void> {
  await expect.poll(() => page.evaluate('kivo.app.userInputEnabled')).toBe(true);
  await page.evaluate('_onBack()');
}

/** Signs Carla in. Her name leads to the cloud platform's page, which asks for the password. */
export async function signInAsCarla(page: Page): Promise<void> {
  await press(page.getByRole('button', { name: 'Accept' }));
  await page.getByLabel('Enter Email or Login ID').fill('carla');
  await page.keyboard.press('Enter');
  await page.waitForURL(/\/signin\/password\?/);
  await page.getByLabel('Password').fill('pw1');
  await page.keyboard.press('Enter');
}

/** The button with exactly this name. */
export const button = (page: Page, name: string): Locator => page.getByRole('button', { name, exact: true });
