import { chromium, type Browser, type BrowserContextOptions, type Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect } from 'vitest';
import { findChromium, findLightChromium, lean } from '../tools/chromium.ts';
import { watchCalls } from './calls-in-reach.ts';
import { disableWhatChanges } from './unseen-changes.ts';

/** The longest wait, in ms. With late answers, a login alone may take half a minute. */
const PATIENCE = process.env.DRAVIX_LATE ? 120_000 : 30_000;

/**
 * Opens a browser for the test file. Each page has a profile of its own, and fails the test if it has an uncaught
 * error or a call that no press leads to. Only a `whole` Chromium has the system's notices and asks for permission to
 * use devices.
 */
export function useBrowser(args: string[] = [], { whole = false } = {}) {
  let browser: Browser;
  const errors: string[] = [];

  beforeAll(async () => {
    const executablePath = whole ? findChromium() : findLightChromium();
    browser = await chromium.launch({ executablePath, args: [...lean, ...args] });
  });
  afterAll(() => browser?.close());
  const takeErrors = () => errors.splice(0);
  afterEach(async () => {
    const seen = takeErrors();
    await Promise.all(browser.contexts().map((context) => context.close()));
    expect(seen).toEqual([]);
  });

  return {
    async newPage(options: BrowserContextOptions = {}): Promise<Page> {
      const context = await browser.newContext({ viewport: { width: 1280, height: 800 }, ...options });
      context.setDefaultTimeout(PATIENCE);
      await watchCalls(context);
      await context.addInitScript(disableWhatChanges);
      const page = await context.newPage();
      page.on('pageerror', (error) => errors.push(String(error)));
      return page;
    },
    /** The errors so far, which then don't fail the test any more. */
    takeErrors,
  };
}
