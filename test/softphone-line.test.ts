/*
 * Drives ann's softphone in a browser page against simulated company servers and checks both sides
 * of each call. The tests run strings in the page, where globals such as PSP are known, and
 * compare the answers with the legs, registrations and arrivals that the servers hold. Before each
 * test ann's page is opened with a voice and her softphone switched on; after each, the servers'
 * troubles are ended. The company and the browser are set up once for the whole module, so several
 * tests hang up or restore what they changed.
 */
import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { softphoneOf } from '../dev/servers/company/account.ts';
import { allLegs, hangUp } from '../dev/servers/company/calls/index.ts';
import { useBrowser } from './browser.ts';
import { callScreens } from './call-screens.ts';
import { useCompany } from './company.ts';
import { openAs, press } from './visit.ts';
import { giveVoice, hears, openMicrophones, switchSoftphoneOn, voiceArgs } from './voice.ts';

const company = useCompany({ softphones: true });
// The voice arguments have to be in the list before useBrowser receives it below.
company.browserArgs.push(...voiceArgs);
const browser = useBrowser(company.browserArgs);
let page: Page;

const ann = () => company.servers.company.names.get('ann')!;
/**
 * No entry for ann counts as 0, the same as an empty one.
 */
const registered = () => company.servers.company.phones.get(ann())?.size ?? 0;
const legs = () => allLegs(company.servers.company);
/**
 * Polls, since the page and the servers answer in their own time. Arrays are compared in depth, so
 * one question can check several values at once.
 */
const until = (question: string, answer: unknown) =>
  expect.poll(() => page.evaluate(question)).toEqual(answer);
/**
 * Compares the whole list, so callStates() without arguments means that the page has no call. In
 * these tests 1 is an incoming call that rings, and -1 an outgoing one that still waits for the
 * microphone.
 */
const callStates = (...states: number[]) =>
  until('Object.values(PSP.allCalls).map((call) => call.callState)', states);
/**
 * Acts on the page's first call and throws if there is none. The void drops the result, so
 * evaluate doesn't wait for a promise that the request may return.
 */
const theCall = (request: string) => page.evaluate(`void Object.values(PSP.allCalls)[0].${request}`);
const dismiss = (name: string) =>
  press(page.getByRole('alertdialog', { name }).getByRole('button', { name: 'OK' }));

beforeEach(async () => {
  page = await openAs(company, browser, 'ann', { prepare: (opened) => giveVoice(opened, 'ann') });
  await switchSoftphoneOn(page);
});
afterEach(() => company.servers.troubles.end());

test('without a microphone nothing is dialled and a call rings on; one that is given late is given back', async () => {
  const { actions, arrivals } = company.servers;
  await page.evaluate(`askForMicrophone = () => Promise.reject(new Error('No')); PSP.makeCall('1000')`);
  await dismiss('Microphone Permission Error');
  await callStates();

  actions.call({ from: 'bob', to: 'ann' });
  await callStates(1);
  // A refused microphone must not cost the call: its state is still 1 after the message, and it
  // can still be rejected.
  await theCall('answer()');
  await dismiss('Microphone Permission Error');
  await callStates(1);
  await theCall('reject()');
  await expect.poll(legs).toEqual([]);

  // Keeps the question for the microphone open until allow() is called, so that the hangup comes
  // in between.
  await page.evaluate(
    `askForMicrophone = () => new Promise((allow) => (window.allow = allow)); PSP.makeCall('1000')`,
  );
  await callStates(-1);
  await theCall('hangup()');
  await page.evaluate('allow()');
  // Without this wait, the count of open microphones could be 0 merely because the late one hasn't
  // come yet.
  await until('microphones.length', 2);
  await expect.poll(() => openMicrophones(page)).toBe(0);
  // Neither the refused call nor the one hung up early has reached the server.
  expect(arrivals.of('sip INVITE')).toEqual([]);

  // If the softphone were switched off, the call would ring nowhere. Not every server knows that.
  actions.setCompany({ softphonesOnline: true });
  await page.evaluate('PSP.shutdown(true)');
  await until('Boolean(USER.getActiveSipPhoneDest())', false);
  // With void, evaluate returns while the chooser is still open.
  await page.evaluate(`void PHONE_UI.makePhoneCall('2002', null, true)`);
  const chooser = page.getByRole('dialog', { name: 'Place Call With:' });
  const off = chooser.getByRole('option', { name: 'Softphone (82001) - Disabled', disabled: true });
  // Playwright would wait for a disabled option to become enabled; force clicks it all the same.
  // No leg may come of it.
  await off.click({ force: true });
  expect(legs()).toEqual([]);
  await press(chooser.getByRole('option', { name: 'Desk (2001)' }));
  await expect.poll(() => legs().length).toBeGreaterThan(0);
  // Ends the calls, so that the next test begins without any.
  actions.hangUp({ person: 'ann' });
});

test('switched off and on during a call, it stays until the end and comes back; a lost server fails the call', async () => {
  await page.evaluate(`void PHONE_UI.makePhoneCall('1000,12#')`);
  await hears(page, 'ann');
  // Of '1000,12#', the part before the comma is dialled and the part after it reaches the other
  // party as digits.
  await expect.poll(() => legs()[1]?.party.digits).toBe('12#');

  // Keeps the present stack as first, so that the end of the test can tell a new one from it. The
  // call has to go on working through the switching.
  await page.evaluate('window.first = PSP.webPSP; PSP.shutdown(true); void PSP.enablePSPStack(true, true)');
  await theCall('hold(true)');
  // A second hold(true) must leave the call held and not toggle it.
  await theCall('hold(true)');
  await expect.poll(() => legs()[0]?.state).toBe('held');
  await theCall('hold(false)');
  await hears(page, 'ann');
  await theCall('hangup()');
  // The comparison with first matters: the old stack alone could look ready and on.
  await until('PSP.isPSPReady() && PSP.isPspOn() && PSP.webPSP !== first', true);
  await expect.poll(registered).toBe(1);

  await page.evaluate(`PSP.makeCall('1000')`);
  await hears(page, 'ann');
  // The servers stop before the legs are hung up, so no message about the end gets to the phone.
  await company.servers.stop();
  for (const leg of legs()) hangUp(company.servers.company, leg);
  // The phone can't be told of that. After a while, its browser gives up the silent connection and ends the call.
  await expect.poll(() => page.evaluate('Object.keys(PSP.allCalls).length'), { timeout: 60_000 }).toBe(0);
  await until('PSP.getStackState() === PSP.PSP_Offline', true);
  expect(await openMicrophones(page)).toBe(0);
  await company.servers.listen();
  // Nothing here enables the softphone again; it has to return by itself once the servers listen.
  await until('PSP.isPSPReady()', true);
});

test('a new extension ends no call; after it, the softphone rings on the line of that', async () => {
  const { actions, arrivals } = company.servers;
  const renumber = (extension: string) => actions.changePerson({ person: 'ann', record: { extension } });
  await page.evaluate(`PSP.makeCall('1000')`);
  await hears(page, 'ann');
  renumber('2555');
  // The softphone's number is the extension with an 8 before it: 2555 gives 82555, as 2001 gives
  // 82001. Once the page shows it, the voice must still be heard.
  await page.getByText('Softphone (82555)').waitFor();
  await hears(page, 'ann');
  await theCall('hangup()');
  // Looks at the latest registration, since earlier ones carry the old number.
  await expect.poll(() => arrivals.of('sip REGISTER').at(-1)?.body).toContain('82555');
  await until('PSP.isPSPReady()', true);
  actions.call({ from: 'bob', to: 'ann' });
  await callStates(1);
  actions.hangUp({ person: 'ann' });
  // Other tests look for the phones by 2001 and 82001.
  renumber('2001');
});

test('a stop ends also when the registrar is silent; a wrong password and a line that is gone show in the state', async () => {
  const { troubles } = company.servers;
  // The registrar gives no answer until speak() is called, yet the registration must be gone
  // before that.
  const speak = troubles.make({ at: 'sip', silent: true });
  await page.evaluate('PSP.shutdown()');
  await expect.poll(registered).toBe(0);
  speak();

  const line = softphoneOf(company.servers.company, ann())!;
  line.zrgSipPassword = 'another';
  await page.evaluate('PSP.enablePSPStack()');
  // Not busy as well as failed: the softphone must not be left trying.
  await until('[PSP.getStackState() === PSP.PSP_RegistrationFailed, PSP.isBusy()]', [true, false]);

  await page.evaluate('PSP.shutdown()');
  // Unlike a wrong password, status 410 (Gone) also turns the user's softphone setting off.
  troubles.make({ at: 'sip REGISTER', answer: { status: 410 } });
  await page.evaluate('PSP.enablePSPStack()');
  await until(`[PSP.getStackState(), SETTINGS.get('general.use_softphone')]`, [0, false]);
});

test('who dials with a softphone that can’t connect chooses another phone, or reads that there is none', async () => {
  const { actions, troubles } = company.servers;
  actions.setCompany({ softphonesOnline: false });
  // Set before the present connections are cut, so that new attempts fail too.
  troubles.make({ at: 'sip', cut: true });
  actions.cutSoftphones({ person: 'ann' });
  await until('PSP.isPSPReady()', false);
  // Only the softphone can show a picture.
  await page.evaluate(`void PHONE_UI.overridePSPVideoCall('2003')`);
  await dismiss('Call Error');

  const chooser = page.getByRole('dialog', { name: 'Place Call With:' });
  await page.evaluate(`void PHONE_UI.makePhoneCall('2002')`);
  await chooser.getByRole('option', { name: 'Softphone (82001) - Not available', disabled: true }).waitFor();
  // While the chooser waits for an answer, no phone has been called.
  expect(legs()).toEqual([]);
  await press(chooser.getByRole('option', { name: 'Desk (2001)' }));
  await expect.poll(() => legs().map(({ phone }) => phone.number)).toContain('2001');
  actions.hangUp({ person: 'ann' });
});

test('the tone of a failed call ends when another one begins', async () => {
  // Maps each sound that was started to its file and forgets it when stopSound is called. A sound
  // that merely runs out stays in the map, so an empty answer proves that it was stopped.
  await page.evaluate(`{
    const { playSound, stopSound } = kivo;
    window.playing = new Map();
    kivo.playSound = (file, ...how) => {
      const sound = playSound(file, ...how);
      playing.set(sound, file);
      return sound;
    };
    kivo.stopSound = (sound) => (playing.delete(sound), stopSound(sound));
  }`);
  const isBusy = `[...playing.values()].some((file) => file.endsWith('ger_b.wav'))`;
  // 486 is SIP's answer for a busy line.
  company.servers.troubles.make({ at: 'sip INVITE', answer: { status: 486 } });
  await page.evaluate(`PSP.makeCall('1000')`);
  await until(isBusy, true);
  company.servers.actions.call({ from: 'bob', to: 'ann' });
  await callStates(1);
  await until(isBusy, false);
  await theCall('reject()');
});

test('the caller hears a ringing tone until a voice comes', async () => {
  // Keeps the audio elements themselves, so that their paused state can be asked later. It has to
  // be in place before the call starts.
  await page.evaluate(`{
    const { play } = Audio.prototype;
    window.tones = [];
    Audio.prototype.play = function () {
      tones.push(this);
      return play.call(this);
    };
  }`);
  const isRinging = `tones.some(({ src, paused }) => src.endsWith('ger_rbi.wav') && !paused)`;
  await page.evaluate(`PSP.makeCall('2002')`);
  await until(isRinging, true);
  company.servers.actions.answer({ person: 'bob' });
  await until(isRinging, false);
  await theCall('hangup()');
});

test('a text that asks for a restart lets calls come, makes room for their buttons, and is back after them', async () => {
  const { actions } = company.servers;
  actions.push({ to: 'ann', message: { source: 'notif', command: 2059 } });
  const news = page.getByRole('alertdialog', { name: 'Account Information Updated' });
  await news.waitFor();
  // The call comes while the text is still open, and must ring all the same.
  actions.call({ from: 'bob', to: 'ann' });
  await callStates(1);
  const { ringing, screen, use } = callScreens(page);
  // Where the text covers the call's screen, a card above it has the buttons.
  await use(ringing.getByRole('button', { name: 'Accept' }).last());
  await use(screen.getByRole('button', { name: 'End Call' }));
  // The restart waits for this OK, and leads to the login page.
  await dismiss('Account Information Updated');
  await page.getByLabel('Enter Email or Login ID').waitFor();
});

test('a logout asks before it ends a call', async () => {
  await page.evaluate(`PSP.makeCall('1000')`);
  await hears(page, 'ann');
  await press(page.getByRole('button', { name: 'Ann Reed' }).first());
  await press(page.getByRole('button', { name: 'Logout' }));
  await press(page.getByRole('dialog', { name: 'Logout' }).getByRole('button', { name: 'Yes' }));
  await page.getByLabel('Enter Email or Login ID').waitFor();
  // The call has to end at the servers too, not just vanish with the page.
  await expect.poll(legs).toEqual([]);
});

test('a reload asks before it ends a call, and not while one only rings', async () => {
  const questions: string[] = [];
  page.on('dialog', (question) => {
    questions.push(question.type());
    // Dismissing a beforeunload question means staying, so the call must go on.
    void question.dismiss();
  });
  // The timer lets evaluate return its 0 before the page goes away under it.
  const reload = () => page.evaluate('setTimeout(() => location.reload()) && 0');
  await page.evaluate(`PSP.makeCall('1000')`);
  await hears(page, 'ann');
  await reload();
  await expect.poll(() => questions).toEqual(['beforeunload']);
  await hears(page, 'ann');
  await theCall('hangup()');
  await callStates();

  company.servers.actions.call({ from: 'bob', to: 'ann' });
  await callStates(1);
  await reload();
  await page.getByLabel('Enter Email or Login ID').waitFor();
  // Still the one question from the first reload; the ringing call added none.
  expect(questions).toHaveLength(1);
});
