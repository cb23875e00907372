/*
 * Plays one working day of Ann and Bob against a running company, and then lets Elin sign in with
 * Ann's browser. `sitDown` opens a page and gathers the helpers for it into a desk, and the steps
 * then act on one or two desks. They run in a fixed order and build on what the earlier ones leave
 * behind, such as the contact that stays open or the page that is shown. Console lines, server
 * output and faults pile up in two shared lists while the steps run, and are judged at the end.
 * There, `finds` looks for secrets in the logs and for Ann's data in the browser's stores.
 */
import { readFile } from 'node:fs/promises';
import { strFromU8, unzipSync } from 'fflate';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { accountOf, softphoneOf } from '../dev/servers/company/account.ts';
import { legsOf } from '../dev/servers/company/calls/index.ts';
import { fullCompany, startCompany, type Running } from '../dev/servers/start.ts';
import { barriersOn } from './accessibility.ts';
import { useBrowser } from './browser.ts';
import { callScreens } from './call-screens.ts';
import { chatsOn } from './chat-page.ts';
import { cloudChatsOn } from './cloud-chats.ts';
import { alert } from './location.ts';
import { meetsOn } from './meets.ts';
import { settingsOf } from './settings-page.ts';
import { storesOf } from './stores.ts';
import { tile } from './tiles.ts';
import { logIn, press } from './visit.ts';
import { giveVoice, hears, listenToPlayer, voiceArgs, type Speaker } from './voice.ts';

// Passwords that resemble nothing else, so that they can be found wherever they are.
const passwords = { ann: 'heron-Quay-71', bob: 'otter-Weir-38', elin: 'finch-Moor-52' };
/**
 * Long enough not to turn up by chance. As it has digits only, `finds` accepts it just where it
 * stands alone.
 */
const PIN = '8047159362';
const DIGITS = '73918264';
/**
 * The same texts are typed or uploaded in the chats and searched for at the end, so each must be a
 * phrase that neither the app nor the sample data uses.
 */
const said = {
  onServer: 'Quince tart at four?',
  answer: 'Gladly, with marzipan',
  inCloud: 'Here is the medlar recipe',
  inFile: 'Blet them until they are soft',
};
const FILE = 'Orchard notes.txt';
const PLACE = 'Garden house';
const CONFERENCE = 'Harvest plans';

const browser = useBrowser(voiceArgs);
/**
 * Set in `beforeAll`, so the helpers below may read it only when they are called, not while the
 * module loads.
 */
let servers: Running;
/** The output of the servers and of all pages' consoles. */
const written: string[] = [];
/** What no page may have: uncaught errors, violations of its content policy, and barriers. */
const faults: string[] = [];

const person = (login: string) => servers.company.names.get(login)!;
const account = (login: string) => accountOf(servers.company, person(login));
/**
 * The number and password of a person's softphone. The password becomes a string, as `finds` needs
 * the length of each word.
 */
function lineOf(login: string) {
  const { number, zrgSipPassword } = softphoneOf(servers.company, person(login))!;
  return { number, zrgSipPassword: String(zrgSipPassword) };
}
const legs = (login: string) => legsOf(servers.company, person(login));

// The company must be prepared completely before the first page opens, as the pages load their
// data from it.
beforeAll(async () => {
  // Without colleagues who act by themselves, as they do so at random.
  servers = await startCompany({
    ...fullCompany,
    chat: 'both',
    life: false,
    // The servers' own output is searched for secrets too, together with the consoles.
    log: (line) => written.push(line),
  });
  // Phones ring long enough for a busy machine.
  servers.company.noAnswerAfter = 600_000;
  for (const [login, password] of Object.entries(passwords)) person(login).password = password;
  // `Object.assign` returns the account itself, so this sets the PIN on the real object and takes
  // two of its parts at once.
  const { keystore, info } = Object.assign(account('ann'), { pin: PIN });
  info.vmPassword = PIN;
  // Drops what is stored for Ann with Bob's id in it, so that his tile on the home page can only
  // come from `putHimOnHome`. A Map allows deleting the current entry during the loop.
  for (const [key, { value }] of keystore) if (value.includes(person('bob').id)) keystore.delete(key);
});
// If the start failed, `servers` is still undefined, and a plain call would hide the real error
// behind a second one.
afterAll(() => servers?.close());

/** Opens a person's own browser, at the address that `npm start` prints for them. */
async function sitDown(login: Speaker) {
  // A page from `newPage` on a browser has a context of its own, so Ann and Bob share no cookies
  // or stores.
  const page = await browser.newPage({ viewport: { width: 1440, height: 900 }, reducedMotion: 'reduce' });
  const context = page.context();
  context.on('console', (line) => written.push(line.text()));
  context.on('weberror', (thrown) => faults.push(String(thrown.error())));
  await context.exposeFunction('tellBreach', (breach: string) => faults.push(breach));
  // Listens in the capture phase at the window, so that a handler further down that stops the
  // event cannot hide a breach.
  await context.addInitScript(`addEventListener('securitypolicyviolation', (event) =>
    tellBreach([event.violatedDirective, event.blockedURI, event.sourceFile].join(' ')), true)`);
  // This and the next script replace browser functions that the app will call, so both must be in
  // place before `goto`.
  await giveVoice(page, login);
  await page.addInitScript(listenToPlayer);
  await page.goto(`http://${login}.localhost:${servers.port}/`);
  // The spread comes first, so `button` and `go` below replace those of the settings page. The
  // originals stay reachable under `settings`: `desk.go` takes an entry of the main menu,
  // `desk.settings.go` a path such as General, Name Sorting.
  return {
    ...settingsOf(page),
    page,
    settings: settingsOf(page),
    calls: callScreens(page),
    meets: meetsOn(page),
    search: page.getByPlaceholder('Search or Dial'),
    // Hidden buttons of the same name are skipped, as `first` would otherwise choose them when
    // they come earlier in the page.
    button: (name: string) =>
      page.getByRole('button', { name, exact: true }).filter({ visible: true }).first(),
    go: (entry: string) => press(page.getByRole('menuitem', { name: entry })),
    /** Checks the screen with axe-core, when nothing moves any more. */
    async check(screen: string): Promise<void> {
      // Returns at once when no page is sliding out. Barriers are collected instead of thrown, so
      // one bad screen does not end the day, and the last assertion shows them together.
      await page.locator('.slidepageout').waitFor({ state: 'detached' });
      for (const barrier of await barriersOn(page)) faults.push(`${screen}: ${barrier}`);
    },
  };
}
type Desk = Awaited<ReturnType<typeof sitDown>>;

async function skipTour(desk: Desk): Promise<void> {
  const tour = desk.page.getByRole('dialog', { name: 'First Time User Walkthrough' });
  await press(tour.getByRole('button', { name: 'Skip' }));
  await tour.waitFor({ state: 'detached' });
}

/** Waits until the softphone has restarted: after the login, a browser fetches its configuration, which causes that. */
async function isReady({ page }: Desk): Promise<void> {
  // The fact is an expression that runs in the page. Being truthy is enough, so a URL counts as
  // well as `true`.
  const comesTrue = (fact: string) =>
    expect.poll(() => page.evaluate(fact), { timeout: 60_000 }).toBeTruthy();
  await comesTrue('settings.configRequestUrl');
  // The restart begins when the settings have been saved.
  await page.evaluate('SETTINGS.save()');
  // Asked before the save, the softphone could still call itself ready just ahead of its restart.
  await comesTrue('PSP.isPSPReady() && CONTACTS.isSyncDone() && Ferrun.isSyncDone()');
}

/**
 * Both sign in side by side, but the checks run on Ann's page alone. Enter submits the form as it
 * was opened, as nothing is typed here.
 */
async function signIn(ann: Desk, bob: Desk): Promise<void> {
  await Promise.all([ann, bob].map((desk) => press(desk.button('Accept'))));
  await ann.page.getByLabel('Password').waitFor();
  await ann.check('sign-in');
  await Promise.all([ann, bob].map(({ page }) => page.getByLabel('Password').press('Enter')));
  // Ann's tour is checked before `skipTour` closes it. Her home page is checked only after a known
  // row has appeared, as an empty list would have little to check.
  await ann.button('Skip').waitFor();
  await ann.check('tour');
  await Promise.all([ann, bob].map((desk) => skipTour(desk).then(() => isReady(desk))));
  await ann.row('Pipeline review').waitFor();
  await ann.check('home');
}

async function findBob(ann: Desk): Promise<void> {
  await ann.search.fill('bob h');
  const found = ann.page.getByRole('search').getByRole('option', { name: 'Bob Hale' }).first();
  // The pointer rests on the entry during the check, so its highlighted look is covered too.
  await found.hover();
  await ann.check('search');
  await press(found);
  await ann.pane.getByRole('heading', { name: 'Bob Hale' }).waitFor();
  await ann.check('contacts');
}

/**
 * Needs Bob's contact open in the pane, which is how `findBob` ends.
 */
async function putHimOnHome(ann: Desk): Promise<void> {
  await ann.fromPaneMenu('Add to Shortcuts');
  await ann.go('Home');
  await tile(ann.page, 'Bob Hale').waitFor();
}

async function callHim(ann: Desk, bob: Desk): Promise<void> {
  await tile(ann.page, 'Bob Hale').locator('.menu-circles-wrapper').click({ button: 'right' });
  await press(ann.page.getByRole('menuitem', { name: /^Call/ }).first());
  await bob.calls.ringing.getByText('Ann Reed').waitFor();
  await bob.check('ringing');
  await bob.calls.answer();
  // `hears` wants exactly these voices. Hold music, or a person's own voice coming back, would
  // make it wait on and fail.
  await Promise.all([hears(bob.page, 'ann'), hears(ann.page, 'bob')]);
  await ann.check('call');
  await ann.calls.use(ann.calls.button('Keypad'));
  await ann.page.locator('.keypad').waitFor();
  await ann.page.keyboard.type(DIGITS);
  // Takes the first call in the list, so Ann may have no other call at this point.
  await expect.poll(() => ann.page.evaluate('Object.values(PSP.allCalls)[0].dtmfHistory')).toBe(DIGITS);
  await ann.check('keypad');
  // Bob ends the call, and the wait for Ann's screen proves that the end reaches the other side.
  await hangUp(bob, ann);
}

/**
 * Without `other`, only the own call screen is awaited: the undefined entry in `Promise.all`
 * counts as done.
 */
async function hangUp(desk: Desk, other?: Desk): Promise<void> {
  await desk.calls.use(desk.calls.button('End Call'));
  await Promise.all([desk.calls.gone(), other?.calls.gone()]);
}

/**
 * Leaves the extension in Bob's search box. `holdConference` has to clear it before it can use his
 * inbox.
 */
async function dialAnn(bob: Desk): Promise<void> {
  await bob.search.fill(person('ann').extension);
  await bob.search.press('Enter');
}

async function missHisCall(ann: Desk, bob: Desk): Promise<void> {
  const { voicemail } = account('ann');
  const before = voicemail.length;
  await dialAnn(bob);
  await ann.calls.ringing.getByText('Bob Hale').waitFor();
  // The switch would do this after twenty seconds.
  servers.actions.toMailbox({ person: 'ann' });
  await ann.calls.gone();
  // The keypad button shows that Bob's call goes on, now with the mailbox. Hanging up then ends
  // his message.
  await bob.calls.button('Keypad').waitFor();
  await hangUp(bob);
  // The account is read anew at each poll, so the count is right whether the list grows or is
  // replaced.
  await expect.poll(() => account('ann').voicemail.length).toBe(before + 1);
  // New messages stand at the front of the list. The object is kept, as its `read` mark is awaited
  // below, after Ann has played it.
  const message = account('ann').voicemail[0]!;

  await ann.go('Phone');
  await ann.tab('Missed');
  await expect.poll(async () => (await ann.names())[0]).toContain('Bob Hale');
  await ann.check('history');
  await ann.tab('Voicemail');
  // The mailbox may list his message when an older one is open already.
  await expect.poll(async () => (await ann.names())[0]).toContain('Bob Hale');
  await press(ann.rows().first());
  await ann.pane.getByRole('slider').waitFor();
  await ann.pane.getByText('Bob Hale').waitFor();
  await ann.calls.use(ann.pane.getByRole('button', { name: 'Play', disabled: false }));
  // `loudest` is the peak that `listenToPlayer` keeps. It starts at 0 and rises only with samples
  // of a played blob, so silence or a player that never starts fails here.
  await expect.poll(() => ann.page.evaluate('loudest')).toBeGreaterThan(0.001);
  await expect.poll(() => message.read).toBeTruthy();
  await ann.check('voicemail');
}

/**
 * Leaves both on the Messages page, where `chatInCloud` goes on by changing the tab only.
 */
async function chatOnServer(ann: Desk, bob: Desk): Promise<void> {
  const [hers, his] = [chatsOn(ann.page), chatsOn(bob.page)];
  for (const { go, page } of [ann, bob]) {
    await go('Messages');
    await press(page.getByRole('tab', { name: /^Chat/ }));
  }
  await press(ann.button('New'));
  await ann.page.locator('.picker').getByRole('option').first().waitFor();
  await ann.check('picker');
  await hers.pick('Bob Hale');
  await hers.write(said.onServer);
  // Bob opens the chat by the text of Ann's message, so his list must have received it first.
  await press(his.row(said.onServer));
  await his.bubble(said.onServer).waitFor();
  await his.write(said.answer);
  await hers.bubble(said.answer).waitFor();
  await ann.check('chat on the server');
}

async function chatInCloud(ann: Desk, bob: Desk): Promise<void> {
  const [hers, his] = [await cloudChatsOn(ann.page), await cloudChatsOn(bob.page)];
  await ann.tab('WZ Chat');
  await press(hers.row('No hurry, tomorrow is fine.'));
  await hers.message('No hurry, tomorrow is fine.').waitFor();
  // The file exists only in memory. Its name and its content are both among the words that must be
  // gone after the handover.
  const file = { name: FILE, mimeType: 'text/plain', buffer: Buffer.from(said.inFile) };
  await ann.page.locator('.chat-composer input[type=file]').setInputFiles(file);
  await ann.button(`Close: ${FILE}`).waitFor();
  await hers.write(said.inCloud);
  // Waits for the delivery mark, so Bob does not look for the file while it is still being
  // uploaded.
  await hers.message(FILE).getByRole('img', { name: 'Delivered' }).waitFor();
  await ann.check('chat in the cloud');

  await bob.tab('WZ Chat');
  await press(his.row('Ann Reed').first());
  await his.message(said.inCloud).waitFor();
  // Not awaited yet: the listener must exist before the press, or a quick download would be
  // missed.
  const saved = bob.page.waitForEvent('download');
  await press(his.element.getByRole('button', { name: FILE }));
  expect(await readFile(await (await saved).path(), 'utf8')).toBe(said.inFile);

  await press(ann.page.getByRole('tab', { name: /^Streams/ }));
  await press(hers.row('Launch day'));
  await hers.message('Thank you all, see you there.').waitFor();
  await ann.check('stream');
}

/**
 * Ends with Escape, as the panel with her status would otherwise stay open over the page for the
 * next step.
 */
async function setStatus(ann: Desk, status: string): Promise<void> {
  await press(ann.button('Ann Reed'));
  await press(ann.page.getByRole('combobox', { name: 'Availability' }));
  const choice = ann.page.locator('.dropdown-outer').getByRole('option', { name: status });
  await choice.waitFor();
  await ann.check('status');
  await press(choice);
  await ann.page.locator('.own-user', { hasText: status }).waitFor();
  await ann.page.keyboard.press('Escape');
}

async function sendHisCallElsewhere(ann: Desk, bob: Desk): Promise<void> {
  await setStatus(ann, 'On the road');
  await bob.go('Home');
  // Bob sees the new status before he calls, so it has surely reached the server. The `s` flag
  // lets the dot cross line breaks between name and status.
  await bob
    .row(/Ann Reed.*On the road/s)
    .first()
    .waitFor();

  await dialAnn(bob);
  // Compares the whole list: a second leg, for example to her softphone, would fail as well as a
  // missing one.
  await expect.poll(() => legs('ann').map(({ phone }) => phone.number)).toEqual([person('ann').mobile]);
  servers.actions.answer({ person: 'ann' });
  await hangUp(bob, ann);
  // Her calls must ring at the desk again, as she answers the conference's callback there.
  await setStatus(ann, 'In office');
}

/** The bridge calls both of them, as it would sometimes miss a key of a dialled code on a busy machine. */
async function holdConference(ann: Desk, bob: Desk): Promise<void> {
  await ann.go('Ad-hoc Meeting');
  // Waits for the suggested name first. If it arrived after `fill`, it could replace the name that
  // was typed.
  await expect.poll(() => ann.list.getByLabel('Meeting Name').inputValue()).toBe('Ann - meeting');
  await ann.list.getByLabel('Meeting Name').fill(CONFERENCE);
  await press(ann.list.getByRole('button', { name: 'Add Participants' }));
  await ann.meets.pick('Bob');
  await ann.check('new conference');
  await press(ann.button('Start Meeting'));
  await ann.meets.dialDialog.waitFor();
  await ann.check('ways to join');
  await ann.meets.choose('Get a call back');
  await ann.calls.answer();
  // A text in the search box also filters his inbox.
  await bob.search.fill('');
  await bob.search.press('Escape');
  await press(bob.row(CONFERENCE).getByRole('button', { name: 'Join' }));
  await bob.meets.choose('Get a call back');
  await bob.calls.answer();

  const [hers, his] = await Promise.all([ann.meets.tabOpened(), bob.meets.tabOpened()]);
  await Promise.all([hers.getByText(/^Bob /).waitFor(), his.getByText(/^Ann /).waitFor()]);
  // As each hears only the other, the bridge neither sends people their own voice nor still plays
  // music.
  await Promise.all([hears(ann.page, 'bob'), hears(bob.page, 'ann')]);
  await Promise.all([hers.close(), his.close()]);
  // Closing the meeting tabs leaves the phone calls running, so each of the two ends an own call.
  await Promise.all([hangUp(ann), hangUp(bob)]);
}

async function setEmergencyAddress(ann: Desk): Promise<void> {
  const form = ann.page.locator('raybaum-location');
  // The move brings up the alert that is pressed next. It also leads to the line about the home
  // network that the test expects in Ann's log.
  servers.actions.moveComputer({ to: 'home' });
  await press(alert(ann.page));
  await press(ann.button('Add'));
  await form.getByLabel('Location name').fill(PLACE);
  await form.getByLabel('Number and street').fill('12 Main Street');
  await form.getByLabel('City').fill('Springfield');
  await press(form.getByRole('combobox', { name: 'State or province' }));
  await press(form.getByRole('option', { name: 'IL - Illinois' }));
  await form.getByLabel('Postal code').fill('62701');
  await ann.check('emergency address');
  await press(ann.button('Save'));
  // `hasText` looks for a part of the text, so this matches "12 Main St" as well as the "12 Main
  // Street" that was typed.
  await form.locator('mark', { hasText: '12 Main St' }).waitFor();
  await press(ann.button('Done'));
  await form.locator('.raybaum-current', { hasText: PLACE }).waitFor();
  await alert(ann.page).waitFor({ state: 'hidden' });
}

/**
 * The chosen value, "Last,First", is also one of the traces that `annsOwn` looks for after the
 * handover.
 */
async function changeSetting(ann: Desk): Promise<void> {
  await ann.settings.go('General');
  await ann.settings.button('My Numbers').waitFor();
  await ann.check('settings');
  await ann.settings.go('General', 'Name Sorting');
  await ann.choose('Sort By', 'Last,First');
  await ann.go('Contacts');
  await ann.tab('Corporate');
  await ann.row(/Hale,? Bob/).waitFor();
}

/** The app's log, as it is sent with a report. */
async function sendLog(desk: Desk, name: string | RegExp): Promise<string> {
  const { reports } = servers.company;
  // The summary tells this report from the others, as the server keeps the reports of everybody in
  // one list. Use another name for each call.
  const summary = `The log of ${name}`;
  await press(desk.page.locator('.own-user').getByRole('button').first());
  await press(desk.button('Settings'));
  await desk.settings.go('General', 'Send Diagnostics');
  await desk.field('Summary of the problem').fill(summary);
  await desk.pane.locator('textarea').fill('Nothing is wrong');
  await press(desk.settings.button('Send'));
  const report = () => reports.find(({ fields }) => fields.error_briefdescription === summary);
  // The page closes when the server has the report. Until then, presses are ignored.
  await desk.field('Summary of the problem').waitFor({ state: 'detached' });
  // Zip archives are unpacked and other files taken as they are, as a search in compressed bytes
  // would find no words.
  const files = report()!.files.flatMap<Uint8Array>(({ name, bytes }) =>
    name.endsWith('.zip') ? Object.values(unzipSync(bytes)) : [bytes],
  );
  return files.map((bytes) => strFromU8(bytes)).join('\n');
}

/** Ann signs out, and Elin signs in with the same browser. */
async function handOver(desk: Desk): Promise<void> {
  await press(desk.page.locator('.own-user').getByRole('button').first());
  await press(desk.button('Logout'));
  await logIn(desk.page, 'elin', passwords.elin);
  await desk.page.locator('.own-user', { hasText: 'Elin Strand' }).waitFor();
  await skipTour(desk);
  await isReady(desk);
}

/** All credentials that were sent to the servers, and those that the servers have given out in return. */
function credentials(): string[] {
  const { arrivals, company } = servers;
  // Takes the part after the scheme: "Bearer abc" gives "abc". Headers with several parts after
  // the scheme do not match, and the empty list drops them and requests without the header.
  const sent = arrivals.all.flatMap(({ headers }) => headers?.authorization?.match(/^\w+ (\S+)$/)?.[1] ?? []);
  return [
    ...new Set(sent),
    ...company.cloud.tokens.newest.values(),
    ...company.collaboration.tokens.keys(),
    ...company.configurationTokens.keys(),
    ...company.deviceTokens.keys(),
    ...company.recordings.keys(),
    company.whereabouts.secret,
    ...Object.keys(passwords).map((login) => lineOf(login).zrgSipPassword),
  ];
}

/** Each of the wanted words that occurs in the text, with the text around it. */
function finds(text: string, wanted: string[]): string[] {
  // Gives only the first place of each word. No word may be empty, as `indexOf` would find it at 0
  // in any text.
  return wanted.flatMap((word) => {
    // Digits must stand alone, as they also occur by chance inside times and ids.
    const at = /^\d+$/.test(word) ? text.search(`(?<![\\da-f.])${word}(?![\\da-f])`) : text.indexOf(word);
    // `Math.max` keeps the start at 0 or above. For a word at 30, the start would be -90, which
    // `slice` counts from the end of the text.
    return at < 0 ? [] : `${word} in …${text.slice(Math.max(at - 120, 0), at + word.length + 40)}…`;
  });
}

/** Data that only Ann has a reason to store. Her name and numbers are in everybody's directory. */
function annsOwn(): string[] {
  // Collected anew at each call, as the token is whichever is the newest at that time.
  const { guid, id, extension } = person('ann');
  const { number, zrgSipPassword } = lineOf('ann');
  return [
    ...Object.values(said),
    FILE,
    PLACE,
    CONFERENCE,
    PIN,
    passwords.ann,
    zrgSipPassword,
    number,
    servers.company.cloud.tokens.newest.get(guid)!,
    // Her voice messages and her calls.
    `${id}-v`,
    ` device ${extension} `,
    'No hurry, tomorrow is fine.',
    'handbook.uc.test',
    'Last,First',
  ];
}

async function leftOfAnn(page: Page): Promise<string[]> {
  const { address, login } = person('ann');
  // Records about colleagues, and about what Elin shares with them, contain her name too.
  const aboutOthers = /\/(corp_contacts|users|channels|wz_conversations|voicemails|call_history) /;
  return (await storesOf(page)).flatMap(([place, content]) => {
    // The login counts only in quotes or between spaces, as a bare "ann" also occurs inside words
    // such as "channels".
    const wanted = aboutOthers.test(place) ? annsOwn() : [...annsOwn(), address, `"${login}"`, ` ${login} `];
    // The place is searched with its content, so a secret in the name of a key or database is
    // found too.
    return finds(`${place} ${content}`, wanted).map((find) => `${place}: ${find}`);
  });
}

test(
  'one working day: no fault, no secret in a log, and nothing left for the next user',
  { timeout: 600_000 },
  async () => {
    // Only the desks are opened in parallel. The steps after that must keep their order.
    const [ann, bob] = await Promise.all([sitDown('ann'), sitDown('bob')]);
    await signIn(ann, bob);
    await findBob(ann);
    await putHimOnHome(ann);
    await callHim(ann, bob);
    await missHisCall(ann, bob);
    await chatOnServer(ann, bob);
    await chatInCloud(ann, bob);
    await sendHisCallElsewhere(ann, bob);
    await holdConference(ann, bob);
    await setEmergencyAddress(ann);
    await changeSetting(ann);
    // Ann's log is sent before the handover, while she is still signed in.
    const logs = await Promise.all([sendLog(ann, 'Ann'), sendLog(bob, 'Bob')]);
    // Each log reaches back to the morning.
    for (const log of logs) expect(log).toContain('Login success!');
    expect(logs[0]).toContain('the network is home');

    // The same search finds her data now, also in sealed values. Afterwards, it must find nothing.
    const before = (await leftOfAnn(ann.page)).join('\n');
    // Proves that the search works: if it could not read the stores, the empty result after the
    // handover would mean nothing. The pattern follows the form of the finds, place, colon, word,
    // "in".
    for (const own of [said.onServer, said.inCloud, PLACE, PIN]) expect(before).toContain(`: ${own} in`);
    await handOver(ann);
    // Soft, so that a find here fails the test but still lets the searches of the logs run and
    // report.
    expect.soft(await leftOfAnn(ann.page)).toEqual([]);
    const elinsLog = await sendLog(ann, 'Elin');
    expect.soft(finds(elinsLog, annsOwn())).toEqual([]);

    // Gathered last, so the credentials from Elin's session are included.
    const secrets = [...Object.values(passwords), PIN, DIGITS, ...Object.values(said), ...credentials()];
    expect.soft(finds([...logs, elinsLog, ...written].join('\n'), secrets)).toEqual([]);
    expect(faults).toEqual([]);
  },
);
