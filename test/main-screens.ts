import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import type { Running } from '../dev/servers/start.ts';
import type { en } from '../www/lang/en.ts';
import { press } from './visit.ts';

/** Leads Ann through the screens that fill her day, in any language, and stops for a look at each. */
export async function throughMainScreens(
  page: Page,
  { actions }: Running,
  S: typeof en.S,
  look: (screen: string) => Promise<void>,
): Promise<void> {
  const button = (name: string) =>
    page.getByRole('button', { name, exact: true }).filter({ visible: true }).first();
  const text = (shown: string) => page.getByText(shown).filter({ visible: true }).first();
  const show = (pageName: string) =>
    page.evaluate(`kivo.app.sendBroadcastMessage({ name: 'showPage', pageName: '${pageName}' })`);
  const stop = async (screen: string) => {
    await page.locator('.slidepageout').waitFor({ state: 'detached' });
    await expect.poll(() => page.evaluate('kivo.app.userInputEnabled')).toBe(true);
    await look(screen);
  };
  const eachTab = async (...names: string[]) => {
    for (const name of names) {
      await press(page.getByRole('tab', { name }).filter({ visible: true }).first());
      await stop(name);
    }
  };

  await expect.poll(() => page.evaluate('Ferrun.isSyncDone() && CONTACTS.isSyncDone()')).toBe(true);
  actions.converse({ from: 'bob', where: 'ann', deed: 'write', what: 'Lunch at noon?' });
  await text('Lunch at noon?').waitFor();
  await stop('home');

  await show('phonecallhistory');
  await eachTab(S.All, S.Missed, S.Voicemail);

  await show('contacts');
  await eachTab(S.Groups, S.Corporate, S.External);

  await press(page.locator('.menu-item-chat'));
  await text(S.Davava).waitFor();
  await stop('messages');
  await press(text('Lunch at noon?'));
  await page.locator('ferrun-chat chat-item', { hasText: 'Lunch at noon?' }).last().waitFor();
  await stop('chat');

  await show('settings');
  const sections = page.locator('.settings-sections').getByRole('button');
  await sections.first().waitFor();
  await stop('settings');
  for (const section of [S.General, S.CallSettings, S.CalendarIntegration, S.Schedules, S.About]) {
    await press(sections.filter({ hasText: section }).first());
    await page.getByRole('heading', { name: section }).filter({ visible: true }).first().waitFor();
    await stop(section);
    if (!(await sections.first().isVisible())) await press(button(S.Back));
  }

  actions.call({ from: 'bob', to: 'ann' });
  const accept = page.locator('.inboundcall').getByRole('button', { name: S.Accept }).first();
  await accept.waitFor();
  await stop('ringing');
  await press(accept);
  await page.locator('.incall').getByRole('button', { name: S.Hold }).first().waitFor();
  await stop('call');
}
