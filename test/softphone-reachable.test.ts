/*
 * Checks that ann's softphone can be reached when windows compete for its line, timers stand still
 * or links break. The tests cause each trouble through the company's actions, then wait until the
 * page's state and the servers' registrations agree with what is expected. They share one company
 * and browser, so registration time and line are put back after each test.
 */
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { accountOf } from '../dev/servers/company/account.ts';
import { useBrowser } from './browser.ts';
import { callScreens } from './call-screens.ts';
import { useCompany } from './company.ts';
import { logIn, openAs, press } from './visit.ts';
import { giveVoice, switchSoftphoneOn, voiceArgs } from './voice.ts';

const company = useCompany({ softphones: true });
company.browserArgs.push(...voiceArgs);
const browser = useBrowser(company.browserArgs);

/**
 * The question serves as the message too, so a failed wait names what it waited for.
 */
const until = (page: Page, question: string, answer: unknown = true) =>
  expect.poll(() => page.evaluate(question), { message: question }).toEqual(answer);
/**
 * Counts the phones of all people together, so 1 also rules out a registration left over from
 * another window.
 */
const registered = () => [...company.servers.company.phones.values()].flatMap((phones) => [...phones]).length;

/**
 * In milliseconds, so four minutes for the whole test.
 */
const threeLogins = { timeout: 240_000 };

afterEach(() => {
  company.servers.actions.setCompany({ longestRegistration: 3600 });
  company.servers.actions.setLineGone({ person: 'ann', gone: false });
});

test(
  'two windows hand the line over; a reload keeps it, a closed one doesn’t; a removed line is off',
  threeLogins,
  async () => {
    const { actions } = company.servers;
    const claims = () => accountOf(company.servers.company, company.servers.company.names.get('ann')!).claims;
    const open = () => openAs(company, browser, 'ann', { prepare: (opened) => giveVoice(opened, 'ann') });
    const [first, second] = await Promise.all([open(), open()]);
    // The state must name the other claim and the softphone must be off here; then its button has
    // to open the explanation.
    const saysInUse = async (page: Page) => {
      await until(page, '[PSP.getStackClaimState() === PSP.CS_ClaimedElsewhere, PSP.isPspOn()]', [
        true,
        false,
      ]);
      await press(page.locator('.softphone-btn-container'));
      await page.getByText('In use on another device').waitFor();
    };
    await switchSoftphoneOn(first);
    // The settings are changed only after the login has succeeded.
    await until(second, 'kivo.app.loginSuccess');
    await second.evaluate(
      `settings.selectedSipIndex = 0; SETTINGS.set('general.use_softphone', true); void PSP.enablePSPStack()`,
    );
    await saysInUse(second);
    const secondSwitch = second.getByRole('switch', { name: 'Softphone' });
    // Switching on here takes the line from the first window, which then has to say so.
    await press(secondSwitch);
    await until(second, 'PSP.isPSPReady()');
    await saysInUse(first);

    // Switched off there, it is back here before anybody calls.
    await press(secondSwitch);
    await until(first, 'PSP.isPSPReady()');
    await press(secondSwitch);
    await until(second, 'PSP.isPSPReady()');

    // Saved before the reload discards the page's memory, as the softphone must come back without
    // another press of the switch.
    await second.evaluate('SETTINGS.save()');
    await second.reload();
    await logIn(second, 'ann');
    await second.getByRole('button', { name: 'Ann Reed' }).first().waitFor();
    await until(second, 'PSP.isPSPReady()');
    await expect.poll(registered).toBe(1);
    actions.call({ from: 'bob', to: 'ann' });
    await until(second, 'CALLS.currentPspCalls.length', 1);
    // The first window sees the same call through CTI, but its softphone gets none.
    await until(first, '[CALLS.currentCtiCalls.length, CALLS.currentPspCalls.length]', [1, 0]);
    actions.hangUp({ person: 'bob' });

    // A closed window doesn't release its claim. The server finds out after a while, and tells nobody.
    await second.close();
    await expect.poll(registered).toBe(0);
    // Makes the claims look long unseen, in place of waiting for them to age.
    for (const claim of claims().values()) claim.seen = 0;
    actions.call({ from: 'bob', to: 'ann' });
    await until(first, 'PSP.isPSPReady()');
    actions.hangUp({ person: 'bob' });
    // The ended call must be gone from the page before the next one is made.
    await until(first, 'CALLS.currentCtiCalls.length', 0);

    actions.setLineGone({ person: 'ann' });
    await until(first, `[PSP.getStackState(), SETTINGS.get('general.use_softphone')]`, [0, false]);
    actions.call({ from: 'bob', to: 'ann' });
    await callScreens(first).answer();
    // With the softphone off, the answer needs another phone, which this menu offers.
    await press(first.getByRole('menu').getByText('Desk (2001)'));
    await callScreens(first).screen.getByText('Bob Hale').first().waitFor();
    actions.hangUp({ person: 'bob' });
  },
);

test('while the page’s timers stand still it renews, comes back after a cut, and rings', async () => {
  const { actions, arrivals } = company.servers;
  actions.setCompany({ longestRegistration: 4 });
  // The clock is installed while the page is prepared, so that its timers can be stopped later.
  const page = await openAs(company, browser, 'ann', { prepare: (opened) => opened.clock.install() });
  await switchSoftphoneOn(page);
  await page.evaluate(`{
    window.played = [];
    kivo.playSound = (file) => void played.push(file);
  }`);
  const locks = `navigator.locks.query().then(({ held }) => held.some(({ name }) => name === 'dravix-softphone'))`;
  // The lock has to be held before the clock stops.
  await until(page, locks);
  // The clock can only be stopped at a future time.
  await page.clock.pauseAt((await page.evaluate<number>('Date.now()')) + 25_000);

  // Counts registrations that carry credentials; a first try without them, which a registrar may
  // refuse with a challenge, is no renewal.
  const renewals = () =>
    arrivals.of('sip REGISTER').filter(({ body }) => body.includes('Authorization')).length;
  const steps = [
    () => {},
    () => actions.cutSoftphones(),
    () => {},
    // The call comes after a longer registration, as four seconds may end between two renewals on a slow machine.
    // The cut leads to that registration: a renewal under way may already get the longer time, and then no other
    // follows.
    () => {
      actions.setCompany({ longestRegistration: 3600 });
      actions.cutSoftphones();
    },
  ];
  // The count is taken before each step, so the registration waited for is a later one. With 3
  // before, at least 4 must follow, and one phone must be left registered.
  for (const step of steps) {
    const before = renewals();
    step();
    await expect.poll(renewals).toBeGreaterThan(before);
    await expect.poll(registered).toBe(1);
  }
  actions.call({ from: 'bob', to: 'ann' });
  // Exactly one sound: the ringing starts although the page's timers stand still.
  await until(page, 'played', ['platform/resources/sounds/ringit.wav']);
  actions.hangUp({ person: 'bob' });
});

test('nobody is told of links that are cut and back at once', async () => {
  const { actions, arrivals } = company.servers;
  const page = await openAs(company, browser, 'ann');
  await switchSoftphoneOn(page);
  // Looks at the marks on each change of the document, so it also catches a notice too brief for
  // polling to meet.
  await page.evaluate(`{
    window.losses = [];
    const marks = '.notification-bar:not([hidden]), .footer-connection-status, .softphone-err';
    const look = () => losses.push(...[...document.querySelectorAll(marks)].map((mark) => mark.textContent));
    new MutationObserver(look).observe(document.body, { subtree: true, childList: true, attributes: true });
  }`);
  const returns = () => ['proxy attach', 'sip REGISTER'].map((name) => arrivals.of(name).length);
  const before = returns();
  actions.dropLinks({ person: 'ann' });
  actions.cutSoftphones({ person: 'ann' });
  // Both kinds of link have to return: from [1, 2], only counts of at least [2, 3] will do.
  // Otherwise the empty list of losses could be read before the cuts took effect.
  await expect.poll(() => returns().every((count, index) => count > before[index]!)).toBe(true);
  await until(page, '[WSP.isLoggedIn(), PSP.isPSPReady(), losses]', [true, true, []]);
});
