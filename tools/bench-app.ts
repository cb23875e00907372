import { chromium, type Page } from 'playwright-core';
import { startCompany, type Running, type StartOptions } from '../dev/servers/start.ts';
import { disableWhatChanges } from '../test/unseen-changes.ts';
import { giveVoice, voiceArgs } from '../test/voice.ts';
import { buildPage } from './build.ts';
import { ensureChromium } from './chromium.ts';

/**
 * Opens the whole app in a company with softphones. It waits at the sign-in, where Enter in the password field
 * lets Ann in.
 */
export async function withApp<T>(
  use: (page: Page, servers: Running) => Promise<T>,
  options: StartOptions = {},
): Promise<T> {
  await buildPage();
  const servers = await startCompany({ softphones: true, ...options });
  const browser = await chromium.launch({ executablePath: await ensureChromium(), args: voiceArgs });
  try {
    const page = await browser.newPage({ bypassCSP: true });
    // The compiler adds calls of this function, also in functions that are sent to the page.
    await page.addInitScript('window.__name = (named) => named');
    await page.addInitScript(disableWhatChanges);
    await giveVoice(page, 'ann');
    await page.goto(`http://localhost:${servers.port}/`);
    await page.getByRole('button', { name: 'Accept' }).click();
    return await use(page, servers);
  } finally {
    await browser.close();
    await servers.close();
  }
}
