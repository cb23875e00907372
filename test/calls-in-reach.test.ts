import { expect, test } from 'vitest';
import { useBrowser } from './browser.ts';
import { callScreens } from './call-screens.ts';
import { useCompany } from './company.ts';
import { openAs } from './visit.ts';

const company = useCompany({ people: 30 });
const browser = useBrowser(company.browserArgs);

test('a page fails its test when nothing leads to a call that rings, or that runs', async () => {
  const page = await openAs(company, browser);
  const ann = callScreens(page);
  await page.evaluate(`{
    window.cover = document.createElement('div');
    cover.popover = 'manual';
    cover.style.cssText = 'width: 100vw; height: 100vh';
    document.body.append(cover);
  }`);
  const isNoticed = async () => {
    await page.evaluate('cover.showPopover()');
    await expect.poll(() => browser.takeErrors().join()).toContain('No press leads to the call of 2002');
    await page.evaluate('cover.hidePopover()');
    // Before that, the page wouldn't warn again.
    await expect.poll(() => page.evaluate('wayToCall()')).toBe('found');
  };

  company.servers.actions.call({ from: 'bob', to: 'ann' });
  await ann.ringing.waitFor();
  await isNoticed();
  await ann.answer();
  await ann.button('End Call').waitFor();
  await isNoticed();
});
