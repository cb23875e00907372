import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { allLegs, legsOf } from '../dev/servers/company/calls/index.ts';
import type { globals } from '../www/app/globals.ts';
import { useBrowser } from './browser.ts';
import { useCompany } from './company.ts';
import { letPass, stopClock } from './page-time.ts';
import { openAs } from './visit.ts';

type App = typeof globals;

const company = useCompany();
const browser = useBrowser(company.browserArgs);
let page: Page;

/** Ann logs in, and calls with her desk phone. */
async function begin(): Promise<void> {
  page = await openAs(company, browser);
  for (const person of ['bob', 'dev']) company.servers.actions.changePerson({ person, now: { statusId: 1 } });
  await expect.poll(() => page.evaluate('PHONE.callUsing()')).toBeTruthy();
  await page.evaluate('PHONE.setCallUsing(501, false, true)');
}

const person = (login: string) => company.servers.company.names.get(login)!;

/** Expects these calls, written as "Bob Hale ACTIVE LOCAL_HOLD linked". */
async function expectCalls(...calls: string[]): Promise<void> {
  const describe = () => {
    const { CALLS } = globalThis as unknown as App;
    return CALLS.currentCalls.map((call) => {
      const who =
        call.confParticipants.map(({ displayLabel }) => displayLabel).join(' + ') || call.getDisplayString();
      const hold = call.holdState && CALLS.HOLD_STATE.toString(call.holdState);
      return [who, CALLS.CALL_STATE.toString(call.state), hold, call.consultLink && 'linked']
        .filter(Boolean)
        .join(' ');
    });
  };
  await expect.poll(() => page.evaluate(describe)).toEqual(calls);
}

/** Controls one of Ann's calls, and gives whether the server has agreed. */
function control(operation: keyof App['CALLS'] & `${string}Cti${string}`, place: number, ...more: unknown[]) {
  return page.evaluate(
    ([name, index, values]) => {
      const { CALLS } = globalThis as unknown as App;
      const act = CALLS[name] as (...values: unknown[]) => Promise<void>;
      return act(CALLS.currentCalls[index]!.getFirstSession(), ...values).then(
        () => true,
        () => false,
      );
    },
    [operation, place, more] as const,
  );
}

async function pickUp(login: string): Promise<void> {
  await expect.poll(() => person(login).now.phone).toBe('ringing');
  company.servers.actions.answer({ person: login });
}

test('Ann calls Bob, consults Dev, swaps them, loses her link, and makes it a conference', async () => {
  await begin();
  const { actions, troubles, arrivals } = company.servers;
  await page.evaluate(`PHONE_UI.makePhoneCall('+49 (0) 30 555-2002,12#')`);
  await expectCalls('Bob Hale CALLING');
  await pickUp('bob');
  await expectCalls('Bob Hale ACTIVE');
  await expect.poll(() => legsOf(company.servers.company, person('bob'))[0]!.party.digits).toBe('12#');

  troubles.make({
    at: arrivals.all.findLast(({ name }) => name.startsWith('PUT'))!.name,
    answer: { status: 409 },
    times: 1,
  });
  expect(await control('blindTransferCtiCall', 0, null, person('dev').extension)).toBe(false);
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  expect(await control('startCtiConsultationCall', 0, null, person('dev').extension)).toBe(true);
  await pickUp('dev');
  const dev = `${person('dev').firstName} ${person('dev').lastName}`;
  await expectCalls('Bob Hale ACTIVE LOCAL_HOLD linked', `${dev} ACTIVE linked`);

  actions.setCompany({ eventsFirst: true });
  await control('retrieveCtiCall', 0);
  const swapped = ['Bob Hale ACTIVE linked', `${dev} ACTIVE LOCAL_HOLD linked`];
  await expectCalls(...swapped);
  const before = await page.evaluateHandle('CALLS.currentCalls[0]');
  // On a busy computer, the page's timers are late.
  await page.clock.install();
  await stopClock(page);
  const logins = () => arrivals.of('proxy attach').length;
  const earlier = logins();
  actions.dropLinks({ person: 'ann' });
  await expect.poll(logins).toBeGreaterThan(earlier);
  await expectCalls(...swapped);
  await page.clock.resume();
  await letPass(page, 100);
  await expectCalls(...swapped);
  const isSame = (call: unknown) => call === (globalThis as unknown as App).CALLS.currentCalls[0];
  expect(await before.evaluate(isSame)).toBe(true);

  await control('conferenceCtiCall', 0);
  await expect
    .poll(() => page.evaluate('CALLS.currentCalls.map((call) => call.confParticipants.length)'))
    .toEqual([2]);
  actions.hangUp({ person: 'bob' });
  await expectCalls(`${dev} ACTIVE`);
  await control('endCtiCall', 0);
  await expectCalls();
  expect(allLegs(company.servers.company)).toEqual([]);
  actions.setCompany({ eventsFirst: false });
});

test('of two emergency calls, the first is fetched back by dialling its number again', async () => {
  await begin();
  const { actions, company: all } = company.servers;
  const dial = (number: string) => page.evaluate(`PHONE_UI.makePhoneCall('${number}')`);
  const ringing = (number: string) =>
    allLegs(all).find(({ phone, state }) => phone.number === number && state === 'ringing');
  for (const number of ['911', '112']) {
    await dial(number);
    await expect.poll(() => ringing(number)).toBeTruthy();
    actions.answer({ session: ringing(number)!.session });
  }
  await expectCalls('911 ACTIVE LOCAL_HOLD', '112 ACTIVE');
  await dial('911');
  await expectCalls('911 ACTIVE', '112 ACTIVE LOCAL_HOLD');
  for (const _ of '12') actions.hangUp({ person: 'ann' });
  await expectCalls();
});

test('a call and its blind transfer go through although their answers get lost', async () => {
  await begin();
  const { actions, troubles } = company.servers;
  for (const request of ['POST /kvt/rest/api/v1/call', 'PUT /kvt/rest/api/v1/call/:session'])
    troubles.make({ at: request, answer: { status: 504 }, after: true, times: 1 });
  await page.evaluate(`PHONE_UI.makePhoneCall('2002')`);
  await pickUp('bob');
  await expectCalls('Bob Hale ACTIVE');
  expect(await control('blindTransferCtiCall', 0, null, person('dev').extension)).toBe(true);
  await expectCalls();
  await expect.poll(() => person('dev').now.phone).toBe('ringing');
  expect(await page.getByRole('alertdialog').count()).toBe(0);
  actions.hangUp({ person: 'bob' });
});

async function talkToBob(): Promise<void> {
  await begin();
  company.servers.actions.call({ from: 'bob', to: 'ann' });
  await expectCalls('Bob Hale RINGING');
  await control('answerCtiCall', 0);
  await expectCalls('Bob Hale ACTIVE');
}

test('a second call knocks and goes to the mailbox, and the first is handed on blindly', async () => {
  await talkToBob();
  const { actions } = company.servers;
  actions.callIn({ to: 'ann', withheld: true });
  await expectCalls('Bob Hale ACTIVE', 'Unknown caller RINGING');
  await control('deflectCtiCallToVM', 1);
  await expectCalls('Bob Hale ACTIVE');

  await control('blindTransferCtiCall', 0, null, person('dev').extension);
  await expectCalls();
  await pickUp('dev');
  const parties = [...company.servers.company.calls.values()].map((call) =>
    call.parties.map(
      (party) => `${party.person?.login ?? party.mailboxOf?.login ?? 'outside'} ${party.legs[0]!.state}`,
    ),
  );
  expect(parties).toEqual([
    ['bob talking', 'dev talking'],
    ['outside talking', 'ann talking'],
  ]);
});

test('a consultation from a call that has just ended becomes a new call from its phone', async () => {
  await talkToBob();
  const { actions } = company.servers;
  await page.evaluate(`PHONE_UI.makePhoneCall('${person('elin').extension}')`);
  const consultation = page.getByRole('dialog', { name: 'Start consultation' }).getByText('>> Bob Hale');
  await consultation.waitFor();
  actions.hangUp({ person: 'bob' });
  await expectCalls();
  await consultation.click();
  await expectCalls('Elin Strand CALLING');
});
