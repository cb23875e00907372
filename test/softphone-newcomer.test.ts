/*
 * Starts a company of its own and takes a new page from the login to a call that carries ann's
 * voice back to her, using the page's own controls. The servers belong to this one test, so it
 * closes them itself, even after a failure.
 */
import { expect, test } from 'vitest';
import { startCompany } from '../dev/servers/start.ts';
import { useBrowser } from './browser.ts';
import { press, skipTour } from './visit.ts';
import { giveVoice, hears, voiceArgs } from './voice.ts';

const browser = useBrowser(voiceArgs);

test('a newcomer signs in over plain http, dials the echo and hears herself', async () => {
  // Without configurations, as one would come some time after the login and restart the softphone.
  const servers = await startCompany({ softphones: true, selfDeployment: 'nobody' });
  try {
    const page = await browser.newPage();
    await giveVoice(page, 'ann');
    await page.goto(`http://127.0.0.1:${servers.port}/`);
    await press(page.getByRole('button', { name: 'Accept' }));
    // Nothing is typed; Enter sends the form as it stands.
    await page.getByLabel('Password').press('Enter');
    await page.getByRole('button', { name: 'Ann Reed' }).first().waitFor();
    await skipTour(page);
    await expect.poll(() => page.evaluate('PSP.isPSPReady()')).toBe(true);
    await page.getByPlaceholder('Search or Dial').fill('1000');
    await page.keyboard.press('Enter');
    await hears(page, 'ann');
  } finally {
    await servers.close();
  }
});
