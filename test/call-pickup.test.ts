import { expect, test } from 'vitest';
import { dial, legsOf, otherParties } from '../dev/servers/company/calls/index.ts';
import { useBrowser } from './browser.ts';
import { callScreens } from './call-screens.ts';
import { useCompany } from './company.ts';
import { openAs, press } from './visit.ts';
import { giveVoice, switchSoftphoneOn, voiceArgs } from './voice.ts';

const company = useCompany({ softphones: true });
company.browserArgs.push(...voiceArgs);
const browser = useBrowser(company.browserArgs);

test('a colleague’s call is announced without taking the focus, and is ignored, answered or taken', async () => {
  const { actions, company: all } = company.servers;
  const person = (login: string) => all.names.get(login)!;
  actions.setCompany({ callServer: 'KOLBREK_Q8820' });
  const page = await openAs(company, browser, 'ann', { prepare: (opened) => giveVoice(opened, 'ann') });
  const ann = callScreens(page);
  await switchSoftphoneOn(page);
  await expect.poll(() => [...all.sessions].some(({ services }) => services.has('callNotif'))).toBe(true);
  await expect.poll(() => page.evaluate('CONTACTS.isSyncDone()')).toBe(true);
  // Shows the banner at once, and for as long as the test needs it.
  await page.evaluate(`{
    USER.account.notificationDelayTime = 0;
    const deliver = PICKUPCALL.onGroupPickupCallDelivered;
    PICKUPCALL.onGroupPickupCallDelivered = (event) => deliver({ ...event, notificationVisibleTime: '600' });
  }`);
  const banner = page.getByRole('alert').filter({ hasText: 'via Bob Hale' }).filter({ hasText: 'Dev Patel' });
  const annsLegs = () => legsOf(all, person('ann')).map(({ phone, state }) => `${phone.number} ${state}`);
  const kinds = () => page.evaluate('CALL_UI.lastUIMsg.calls.map(({ type }) => type)');
  const search = page.getByPlaceholder('Search or Dial');

  await search.focus();
  actions.call({ from: 'dev', to: 'bob' });
  await banner.waitFor();
  expect(await search.evaluate((field) => field === document.activeElement)).toBe(true);
  await page.keyboard.press('Escape');
  await press(banner.getByRole('button', { name: 'Ignore' }));
  await banner.waitFor({ state: 'detached' });
  actions.hangUp({ person: 'dev' });

  actions.call({ from: 'dev', to: 'bob' });
  await banner.waitFor();
  actions.answer({ person: 'bob' });
  await banner.waitFor({ state: 'detached' });
  actions.hangUp({ person: 'dev' });

  actions.call({ from: 'dev', to: 'bob' });
  await press(banner.getByRole('button', { name: 'Retrieve' }));
  await ann.screen.getByText('Dev Patel').first().waitFor();
  await expect.poll(annsLegs).toEqual(['82001 talking']);
  await expect.poll(kinds).toEqual(['HYBRID']);
  const [devs] = legsOf(all, person('dev'));
  expect([devs!.state, otherParties(devs!.party).map(({ number }) => number)]).toEqual(['talking', ['2001']]);
  expect(dial(all, person('bob'), '*82002').cause).toBe('DestinationUnavailable');
  actions.hangUp({ person: 'bob' });
  actions.hangUp({ person: 'dev' });
  await ann.gone();

  // With this call server, the softphone also picks up a call at the desk by dialling a code.
  actions.call({ from: 'dev', to: 'bob' });
  dial(all, person('ann'), '*82002');
  await ann.more('Take Call');
  await expect.poll(annsLegs).toEqual(['82001 talking']);
  await expect.poll(kinds).toEqual(['HYBRID']);
  await ann.screen.getByText('Dev Patel').first().waitFor();
});
