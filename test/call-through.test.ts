import { expect, test } from 'vitest';
import { accountOf } from '../dev/servers/company/account.ts';
import { legsOf } from '../dev/servers/company/calls/index.ts';
import { useBrowser } from './browser.ts';
import { callScreens, softphoneRings } from './call-screens.ts';
import { useCompany } from './company.ts';
import { openAs, press } from './visit.ts';

const company = useCompany({ platform: 'android', shell: true, callThrough: true });
const browser = useBrowser(company.browserArgs);

test('a mobile calls through the office; a late answer calls nobody, and each failure says what it is', async () => {
  const { actions, company: all } = company.servers;
  const person = (login: string) => all.names.get(login)!;
  const page = await openAs(company, browser, 'ann', { prepare: (opened) => opened.clock.install() });
  const ann = callScreens(page);
  await expect.poll(() => [...all.sessions].some(({ services }) => services.has('callNotif'))).toBe(true);
  await page.evaluate(`{
    PLATFORM_PLUGIN.hasMicPermission = async () => true;
    CALLTHROUGH_HANDLER.updateCallthroughNumber('${person('ann').mobile}', '${person('ann').mobile}', '', 506);
  }`);
  const call = (number: string) =>
    page.evaluate(
      `PHONE_UI.makePhoneCall('${number}', null, false, undefined, false, {}, USER.destinations.at(-1))`,
    );
  const dialled = () => page.evaluate(`shell.callsOf('zamPlugin.makeCall').length`);
  const dialler = page.getByRole('status', { name: 'The phone’s dialler' });
  const dialIn = async () => {
    await dialler.getByText('+49305550', { exact: true }).waitFor();
    await press(dialler.getByRole('button', { name: 'Back to the app' }));
    actions.dialIn({ person: 'ann' });
  };
  const waiting = page.getByText('Call in progress, please wait');
  const dismiss = (text: string) =>
    press(page.getByRole('alertdialog').filter({ hasText: text }).getByRole('button', { name: 'OK' }));

  await page.evaluate(
    'window.ask = WSP.sendCallthroughRequest; WSP.sendCallthroughRequest = (request) => (window.held = request)',
  );
  await call('2004');
  await expect.poll(() => page.evaluate('window.held?.requestId')).toBe(0);
  await page.clock.fastForward(30_000);
  await dismiss('Request timed out');
  // The request may have left only when the network was back.
  await page.evaluate(
    `CALLTHROUGH_HANDLER.handleCallthroughSuccess({ requestId: 0, dialInNumber: '+49305551' })`,
  );
  expect(await dialled()).toBe(0);

  // Whoever takes another call meanwhile can end it, and isn't disturbed there.
  await call('2004');
  await waiting.waitFor();
  await page.evaluate(softphoneRings);
  await page.evaluate('call.answer()');
  await waiting.waitFor({ state: 'hidden' });
  await page.evaluate(`{
    CALLTHROUGH_HANDLER.handleCallthroughSuccess({ requestId: 1, dialInNumber: '+49305551' });
    const failure = { requestId: 1, callState: 'FAILED', description: 'Request timed out' };
    CALLTHROUGH_HANDLER.handleCallthroughFailure(failure);
    CALLTHROUGH_HANDLER.handleCallthroughProgess(failure);
  }`);
  await ann.use(ann.button('End Call'));
  await ann.gone();
  expect(await dialled()).toBe(0);

  await call('+442079460123,12#');
  await waiting.waitFor();
  for (const message of [{ requestId: 0, dialInNumber: '+49305551' }, { requestId: 2 }]) {
    actions.push({ to: 'ann', message: { source: 'fmc', service: 'callThroughSuccessResponse', message } });
  }
  await page.evaluate('WSP.sendCallthroughRequest = ask; WSP.sendCallthroughRequest(held)');
  await expect.poll(() => accountOf(all, person('ann')).callThrough?.number).toBe('+442079460123');
  await dialIn();
  expect(await dialled()).toBe(1);
  const [, outsider] = legsOf(all, person('ann'))[0]!.party.call.parties;
  actions.answer({ session: outsider!.legs[0]!.session });
  await expect.poll(() => outsider!.digits).toBe('12#');
  await ann.use(ann.button('End Call'));
  await ann.gone();

  actions.changePerson({ person: 'bob', now: { phone: 'in a call' } });
  await call('2002');
  await dialIn();
  await dismiss('The other party may be busy');
  await expect.poll(() => all.calls.size).toBe(0);

  all.accessNumbers = [];
  await call('2005');
  await dismiss('No Access number configured');
  expect(await dialled()).toBe(2);
});
