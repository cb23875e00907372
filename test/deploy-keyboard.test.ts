import { expect, test } from 'vitest';
import { useBrowser } from './browser.ts';
import { useCompany } from './company.ts';

const company = useCompany({ platform: 'win10' });
const browser = useBrowser(company.browserArgs);

test('a new user gets in by the keyboard alone', async () => {
  const page = await browser.newPage({ viewport: { width: 1440, height: 900 } });
  await page.goto(company.address);
  const { keyboard } = page;
  const type = async (label: string, text: string, lastKey = 'Enter') => {
    await page.getByLabel(label).waitFor();
    // Waits until the page has come in and its field has the focus.
    await expect.poll(() => page.evaluate('document.activeElement.ariaPlaceholder')).toBe(label);
    await keyboard.type(text);
    await keyboard.press(lastKey);
  };
  await page.getByRole('button', { name: 'Accept' }).press('Enter');
  await type('Enter Authentication Key', '555 000 0002');
  // Escape means Cancel on the page for the PIN.
  await type('Enter PIN', '24', 'Escape');
  await type('Enter Authentication Key', '555 000 0002');
  await type('Enter PIN', '1111');
  await page.getByText('Wrong pin').waitFor();
  await keyboard.press('Escape');
  const restart = page.waitForEvent('load');
  await type('Enter PIN', '2468');
  await restart;
  await expect.poll(() => page.evaluate('SETTINGS.zamUser()')).toBe('Bob');
});
