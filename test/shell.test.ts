import { describe, expect, test } from 'vitest';
import { useBrowser } from './browser.ts';
import { useCompany } from './company.ts';
import { openAs } from './visit.ts';

describe.each(['android', 'osx', 'win10'] as const)('the %s record', (platform) => {
  const company = useCompany({ platform, shell: true });
  const browser = useBrowser(company.browserArgs);

  test('starts in the stand-in of its native part, which shows what it was asked and tells of the network', async () => {
    const page = await openAs(company, browser);
    expect(await page.evaluate('shell.callsOf("Quendar.getPlatformData").length')).toBe(2);
    await page.getByText('Shell', { exact: true }).click();
    await page
      .getByText(/^Quendar\./)
      .first()
      .waitFor();

    // At a later start, without a softphone, it hears of the network as well.
    await page.evaluate('SETTINGS.save()');
    await page.reload();
    await expect.poll(() => page.evaluate('MODEL.isLateStartFinished()').catch(() => false)).toBe(true);
    await page.context().setOffline(true);
    await expect.poll(() => page.evaluate('kivo.app.networkState')).toBe(0);
  });
});
