import { expect, test } from 'vitest';
import { legsOf } from '../dev/servers/company/calls/index.ts';
import { useBrowser } from './browser.ts';
import { callScreens } from './call-screens.ts';
import { useCompany } from './company.ts';
import { openAs, press } from './visit.ts';
import { voiceArgs } from './voice.ts';

const company = useCompany({ platform: 'win10', shell: true, softphones: true, callCentre: true });
company.browserArgs.push(...voiceArgs);
const browser = useBrowser(company.browserArgs);

test('an agent silences a call of the queue for good, and asks a colleague over the same line', async () => {
  const { actions, company: all } = company.servers;
  const page = await openAs(company, browser);
  const { ringing, button, row, picker, answer, use, more, gone } = callScreens(page);
  await expect.poll(() => page.evaluate('PSP.isPSPReady()')).toBe(true);
  await expect.poll(() => page.evaluate(`CALL_UI.getGroupDetails('2900')`)).toBeTruthy();
  const sounds = () =>
    page.evaluate(
      `shell.callsOf('zamPlugin.playback').length - shell.callsOf('zamPlugin.stopPlayback').length`,
    );

  actions.callGroup({ group: '2900' });
  await ringing.getByText('via Front line').waitFor();
  const mute = ringing.getByRole('button', { name: 'Mute' });
  await expect.poll(sounds).toBe(1);
  await use(mute);
  await expect.poll(sounds).toBe(0);

  // Somebody calls her directly, and gives up.
  actions.callIn({ to: 'ann', number: '+4989123456' });
  await ringing.getByText('+4989123456').waitFor();
  await ringing.getByRole('button', { name: 'Decline' }).waitFor();
  await expect.poll(sounds).toBe(1);
  actions.hangUp({ person: 'ann' });
  await ringing.getByText('via Front line').waitFor();
  await expect.poll(() => mute.getAttribute('aria-disabled')).toBe('true');
  expect(await sounds()).toBe(0);

  await answer();
  actions.callGroup({ group: '2900' });
  await row('Incoming Call').waitFor();
  await use(button('Mute'));
  await expect.poll(sounds).toBe(0);
  actions.hangUp({ person: 'ann' });
  await row('Incoming Call').waitFor({ state: 'detached' });
  const consult = async () => {
    await more('Transfer');
    const search = picker.getByRole('textbox');
    await search.fill('Dev');
    await picker.getByRole('option', { name: 'Dev Patel' }).waitFor();
    await search.press('ArrowDown');
    await page.keyboard.press('Enter');
    // At its end: "End Call" comes below its middle, where a second press could count as a repetition.
    await use(picker.getByRole('button', { name: 'Consultation Call' }), { x: 80, y: 18 });
    await row('Dev').waitFor();
  };
  await consult();
  await use(button('End Call'));
  await row('Dev').waitFor({ state: 'detached' });
  await consult();
  actions.answer({ person: 'dev' });
  await use(row('Dev').getByRole('button', { name: 'Transfer' }));
  await gone();
  const [dev] = legsOf(all, all.names.get('dev')!);
  expect(dev?.party.call.parties.map(({ number }) => number)).toEqual(['+442079460123', '2004']);
  actions.hangUp({ person: 'dev' });

  // Whom she calls right after a consultation is called, although the server tells of it before the stack does.
  actions.callGroup({ group: '2900' });
  await answer();
  await consult();
  await use(button('End Call'));
  await row('Dev').waitFor({ state: 'detached' });
  await page.evaluate(`{
    const { callback } = PSP_PLUGIN;
    const untold = [];
    PSP_PLUGIN.callback = (news) => untold.push(news);
    window.tell = () => untold.forEach((news) => callback.call(PSP_PLUGIN, news));
    PHONE_UI.makePhoneCall('2005');
  }`);
  await press(page.getByRole('option', { name: 'Softphone (82001)', exact: true }).last());
  await row('Elin').waitFor();
  await page.evaluate('USER.getAccountInfo(true).then(tell)');
  expect(legsOf(all, all.names.get('elin')!)).not.toEqual([]);
});
