import { deploymentOf } from '../dev/servers/company/company.ts';
import { expect, test } from 'vitest';
import { useBrowser } from './browser.ts';
import { chatsOn } from './chat-page.ts';
import { useCompany } from './company.ts';
import { enterCode, openAs, press } from './visit.ts';

const company = useCompany({ platform: 'android' });
const browser = useBrowser(company.browserArgs);

test('on a phone a conversation covers the list, and its last message stays above the keyboard', async () => {
  const { actions } = company.servers;
  const page = await openAs(company, browser);
  const ann = chatsOn(page);
  await expect.poll(() => page.evaluate('CHATMODEL.getRegistered() && CONTACTS.isSyncDone()')).toBe(true);
  actions.write({ from: 'bob', to: 'ann', text: 'Line', count: 30 });
  await press(ann.menuItem);
  await ann.row('Line 30').waitFor();
  // A slow thumb on the button for a new chat wants that, not the page's menu.
  await page.getByRole('button', { name: 'New', exact: true }).dispatchEvent('contextmenu');
  expect(await page.locator('.contextmenu-blocker').count()).toBe(0);
  expect(await page.evaluate('CHATMODEL.getUnreadChatCount()')).toBe(1);
  await press(ann.row('Bob Hale'));
  await expect.poll(() => page.evaluate('CHATMODEL.getUnreadChatCount()')).toBe(0);

  await ann.field.fill('Two');
  await ann.field.press('Enter');
  await ann.field.pressSequentially('lines');
  await press(page.getByRole('button', { name: 'Send', exact: true }));
  await ann.bubble('lines').getByRole('img', { name: 'Delivered' }).waitFor();
  await ann.write('x'.repeat(650));
  await ann.bubble('xxx').waitFor();
  expect(await ann.log.evaluate((log) => log.scrollWidth <= log.clientWidth)).toBe(true);

  await page.setViewportSize({ width: 390, height: 450 });
  const belowView = () => ann.log.evaluate((log) => log.scrollHeight - log.clientHeight - log.scrollTop);
  await expect.poll(async () => (await ann.field.boundingBox())!.y).toBeLessThan(450);
  await expect.poll(belowView).toBeLessThan(2);
  // The press takes the focus from the field, so the keyboard leaves. The menu stays.
  await press(page.getByRole('button', { name: 'More', exact: true }).last());
  await page.setViewportSize({ width: 390, height: 844 });
  await expect.poll(() => page.evaluate('kivo.v.h')).toBe(844);
  expect(await page.getByRole('menuitem').count()).toBeGreaterThan(0);
  await page.keyboard.press('Escape');

  // Bob is gone. His room ends with the next text, which can be sent again when he returns.
  company.servers.company.names.get('bob')!.now.signedIn = false;
  await ann.write('Anybody?');
  await page.getByRole('button', { name: 'Resend' }).waitFor();
  await expect.poll(belowView).toBeLessThan(2);
  await ann.write('Hello?');
  await page.getByText('Your message failed to send').waitFor();
  expect(await ann.field.inputValue()).toBe('Hello?');
  actions.changePerson({ person: 'bob', now: { signedIn: true, away: true } });
  await press(page.getByRole('button', { name: 'Resend' }));
  await ann.bubble('Auto Reply: ').waitFor();
  await expect.poll(() => ann.bubble('Anybody?').count()).toBe(1);
});

test('a phone whose settings file is truncated is set up again, and keeps its chats', async () => {
  const { actions, company: firm } = company.servers;
  const page = await openAs(company, browser, 'elin');
  const elin = chatsOn(page);
  await expect.poll(() => page.evaluate('CHATMODEL.getRegistered() && CONTACTS.isSyncDone()')).toBe(true);
  actions.write({ from: 'bob', to: 'elin', text: 'Only here' });
  await press(elin.menuItem);
  await elin.row('Only here').waitFor();
  await page.evaluate(`(async () => {
    const text = await qd$.loadTextFile('settings.txt');
    await qd$.saveTextFile('settings.txt', text.slice(0, text.length / 2));
  })()`);
  await page.reload();
  await press(page.getByRole('button', { name: 'Accept' }));
  await enterCode(page, deploymentOf(firm, firm.names.get('elin')!));
  await page.getByRole('button', { name: 'Elin' }).first().waitFor();
  await expect
    .poll(() => page.evaluate('DATASTORE.getChatMessages(1)'))
    .toMatchObject([{ message: 'Only here' }]);
});
