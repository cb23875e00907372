import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { softphoneOf } from '../dev/servers/company/account.ts';
import { header } from '../dev/servers/sip/message.ts';
import { findKamailio } from '../tools/kamailio.ts';
import { useBrowser } from './browser.ts';
import { useCompany } from './company.ts';
import { startKamailio } from './kamailio.ts';
import { logIn, openAs } from './visit.ts';
import { giveVoice, hears, openMicrophones, switchSoftphoneOn, voiceArgs, type Speaker } from './voice.ts';
import { openWirePhone } from './wire-phone.ts';

// Our own SIP server and our softphone could have the same mistake, so this uses another server. It is a plain
// proxy: the phones do everything else.

const kamailio = findKamailio();
let proxy: Awaited<ReturnType<typeof startKamailio>> | undefined;
let phone: Awaited<ReturnType<typeof openWirePhone>>;

const company = useCompany({ softphones: true });
beforeAll(async () => {
  if (!kamailio) return;
  phone = await openWirePhone();
  proxy = await startKamailio(kamailio, phone.port);
  const rule = `=MAP *:5063 127.0.0.1:${proxy.port}, MAP *`;
  const args = company.browserArgs.splice(0).map((arg) => arg.replace('=MAP *', rule));
  company.browserArgs.push(...args, ...voiceArgs);
});
afterAll(async () => {
  phone?.close();
  await proxy?.close();
});
const browser = useBrowser(company.browserArgs);

const [RINGING, ACTIVE] = [1, 4];

const keepSockets = `
  window.sockets = [];
  window.WebSocket = class extends WebSocket {
    constructor(...values) {
      super(...values);
      sockets.push(this);
      this.addEventListener('message', ({ data }) => {
        const [method] = String(data).split(' ');
        if (['INVITE', 'ACK'].includes(method)) window.lastRequest = method;
      });
    }
  };`;

async function open(login: Speaker, number: string) {
  const all = company.servers.company;
  Object.assign(softphoneOf(all, all.names.get(login)!)!, {
    sipUserName: number,
    zrgSipPassword: `pw-${number}`,
  });
  const prepare = async (opened: Page) => {
    await giveVoice(opened, login);
    await opened.addInitScript(keepSockets);
  };
  const page = await openAs(company, browser, login, { prepare });
  await switchSoftphoneOn(page);
  const until = (question: string, answer: unknown = true) =>
    expect
      .poll(() => page.evaluate(question), { message: `${login}: ${question}`, timeout: 40_000 })
      .toEqual(answer);
  const has = (field: string, ...values: unknown[]) =>
    until(`Object.values(PSP.allCalls).map((call) => call.${field})`, values);
  const ask = (request: string, index = -1) =>
    page.evaluate(`void Object.values(PSP.allCalls).at(${index}).${request}`);
  return {
    page,
    until,
    has,
    ask,
    dial: (to: string) => page.evaluate(`PSP.makeCall('${to}')`),
    answer: () => has('callState', RINGING).then(() => ask('answer()')),
    hears: (...voices: Speaker[]) => hears(page, ...voices),
  };
}

test.skipIf(!kamailio)('three softphones at a SIP server of another make', { timeout: 300_000 }, async () => {
  const everybody = await Promise.all([open('ann', '3001'), open('bob', '3002'), open('dev', '3003')]);
  const [ann, bob, dev] = everybody;
  const annCallsBob = async () => {
    await ann.dial('3002');
    await bob.answer();
    await Promise.all([ann.hears('bob'), bob.hears('ann')]);
  };
  const annConsultsDev = async () => {
    await ann.ask(`conference('3003')`);
    await dev.answer();
    await Promise.all([
      ann.has('callState', ACTIVE, ACTIVE),
      ann.hears('dev'),
      dev.hears('ann'),
      bob.hears(),
    ]);
  };
  const bobTalksToDev = async () => {
    await Promise.all([bob.hears('dev'), dev.hears('bob'), ann.has('callId')]);
    await Promise.all([bob.has('displayNumber', '3003'), dev.has('displayNumber', '3002')]);
    await bob.ask('hangup()');
    await dev.has('callId');
  };

  await annCallsBob();
  await ann.ask('hold(true)');
  await Promise.all([bob.has('holdState', 2), ann.has('holdState', 1), bob.hears()]);
  await ann.ask('hold(false)');
  await Promise.all([ann.has('holdState', 0), bob.hears('ann')]);
  await ann.ask(`blindTransfer('3003')`);
  await dev.answer();
  await bobTalksToDev();

  await annCallsBob();
  await annConsultsDev();
  await ann.ask('forceTransfer()');
  await bobTalksToDev();

  await annCallsBob();
  await annConsultsDev();
  await ann.page.evaluate('delete PSP.psp3Config.conference');
  const annJoinsThem = async () => {
    await ann.ask('forceConference()');
    await Promise.all([ann.hears('bob', 'dev'), bob.hears('ann', 'dev'), dev.hears('ann', 'bob')]);
  };
  await annJoinsThem();
  await ann.ask('mute(true)');
  await Promise.all([bob.hears('dev'), dev.hears('bob')]);
  await ann.ask('mute(false)');
  await dev.ask('hangup()');
  await Promise.all([ann.has('callState', ACTIVE), ann.hears('bob'), bob.hears('ann')]);

  // Both phones tell each other at the same time about their new sockets.
  const letIn = proxy!.cut();
  await ann.until('PSP.getStackState() === PSP.PSP_Offline');
  await Promise.all([ann.hears('bob'), bob.hears('ann')]);
  letIn();
  await Promise.all(everybody.map((each) => each.until('PSP.isPSPReady()')));
  await annConsultsDev();
  await annJoinsThem();
  await dev.ask('hangup()');
  await ann.has('callState', ACTIVE);
  await bob.ask('hold(true)');
  await Promise.all([ann.has('holdState', 2), ann.hears()]);
  await bob.ask('hold(false)');
  await Promise.all([ann.has('holdState', 0), ann.hears('bob'), bob.hears('ann')]);

  // He has a new socket himself when she hangs up.
  const letBothIn = proxy!.cut();
  await Promise.all([ann, bob].map((each) => each.until('PSP.getStackState() === PSP.PSP_Offline')));
  await ann.ask('hangup()');
  letBothIn();
  await bob.has('callId');
  await Promise.all(everybody.map((each) => each.until('PSP.isPSPReady()')));

  // While only Ann's socket is lost, the server finds nobody who could agree to a hold.
  await annCallsBob();
  await bob.until('lastRequest', 'ACK');
  const letAnnIn = proxy!.shut();
  await ann.page.evaluate(`sockets.forEach((each) => each.protocol === 'sip' && each.close())`);
  await ann.until('PSP.getStackState() === PSP.PSP_Offline');
  await bob.ask('hold(true)');
  await ann.hears();
  letAnnIn();
  await ann.has('holdState', 2);
  await bob.ask('hold(false)');
  await Promise.all([ann.has('holdState', 0), ann.hears('bob'), bob.hears('ann')]);
  await bob.ask('hangup()');
  await ann.has('callId');

  await proxy!.stop();
  await Promise.all(everybody.map((each) => each.until('PSP.getStackState() === PSP.PSP_Offline')));
  await proxy!.start();
  await Promise.all(everybody.map((each) => each.until('PSP.isPSPReady()')));

  await ann.dial('3002');
  await bob.has('callState', RINGING);
  await bob.ask(`deflect('3003')`);
  await dev.answer();
  await Promise.all([ann.hears('dev'), dev.hears('ann'), bob.has('callId')]);
  await dev.ask('hangup()');
  await ann.has('callId');

  await ann.page.evaluate(
    `PSP.webPSP.makeCall({ remote: 'busy' }).then((call) => void (window.refused = call))`,
  );
  await ann.until('refused.callState.name', 'Busy');
  for (const { page } of everybody) await expect.poll(() => openMicrophones(page)).toBe(0);

  // His page closes before it has heard that Bob's phone rings.
  await dev.page.evaluate(`for (const socket of sockets) {
    const { onmessage } = socket;
    socket.onmessage = (event) => String(event.data).startsWith('SIP/2.0 1') || onmessage.call(socket, event);
  }`);
  await dev.dial('3002');
  await bob.has('callState', RINGING);
  await dev.page.close();
  await bob.has('callId');

  const registerWith = async (change: object) => {
    await ann.page.evaluate('PSP.shutdown()');
    await ann.page.evaluate(
      `Object.assign(USER.destinations.find(({ sipUserName }) => sipUserName), ${JSON.stringify(change)})`,
    );
    await ann.page.evaluate('PSP.enablePSPStack()');
  };
  await registerWith({ zrgSipPassword: 'wrong' });
  await ann.until('PSP.getStackState() === PSP.PSP_RegistrationFailed');
  await registerWith({ sipUserName: 'gone' });
  await ann.until(`[PSP.getStackState(), SETTINGS.get('general.use_softphone')]`, [0, false]);
});

test.skipIf(!kamailio)('two softphones that both act at once', { timeout: 180_000 }, async () => {
  const both = await Promise.all([open('ann', '3005'), open('bob', '3006')]);
  const [ann, bob] = both;
  const talk = () => Promise.all([ann.hears('bob'), bob.hears('ann')]);
  const loseSocket = (of: typeof ann) =>
    of.page.evaluate(`sockets.forEach((each) => each.protocol === 'sip' && each.close())`);

  // She hangs up just as the server asks for her password.
  await ann.page.evaluate(`for (const socket of sockets) {
    const { send } = socket;
    socket.send = (text) => {
      send.call(socket, text);
      if (/^INVITE[^]*^Proxy-Authorization:/im.test(text)) Object.values(PSP.allCalls)[0].hangup();
    };
  }`);
  await ann.dial('3006');
  await bob.until('Boolean(window.lastRequest)');
  await Promise.all([ann, bob].map((each) => each.has('callId')));
  await ann.page.evaluate('for (const socket of sockets) delete socket.send');

  // She changes to another network while it rings. His phone must stop ringing.
  await ann.dial('3006');
  await bob.has('callState', RINGING);
  await loseSocket(ann);
  await Promise.all([ann, bob].map((each) => each.has('callId')));

  // He answers, and his socket breaks before she is told.
  await ann.dial('3006');
  await bob.has('callState', RINGING);
  await bob.page.evaluate('askForMicrophone = () => new Promise((allow) => (window.allow = allow))');
  await bob.ask('answer()');
  await bob.until('Boolean(window.allow)');
  const letBobIn = proxy!.shut();
  await loseSocket(bob);
  await bob.until('PSP.getStackState() === PSP.PSP_Offline');
  await bob.page.evaluate('allow()');
  letBobIn();
  await talk();
  for (let round = 0; round < 3; round++) {
    await Promise.all(both.map((each) => each.ask('hold(true)')));
    await Promise.all(both.flatMap((each) => [each.has('holdState', 1), each.hears()]));
    await Promise.all(both.map((each) => each.ask('hold(false)')));
    await talk();
    await Promise.all(both.map((each) => each.has('holdState', 0)));
  }
  await ann.ask('hangup()');
  await bob.has('callId');

  const loseSocketWith = (response: string) =>
    bob.page.evaluate(`{
      const send = (socket, text) =>
        text.startsWith('SIP/2.0 ${response}') ? socket.close() : WebSocket.prototype.send.call(socket, text);
      for (const socket of sockets) socket.send = (text) => send(socket, text);
    }`);

  // He declines, and that is lost with the socket.
  await loseSocketWith('603');
  await ann.dial('3006');
  await bob.has('callState', RINGING);
  await bob.ask('reject()');
  await Promise.all(both.map((each) => each.has('callId')));
  await bob.until('PSP.isPSPReady()');

  // The answer itself is lost with the socket, and he holds the call at once.
  await bob.page.evaluate('askForMicrophone = async () => {}');
  await loseSocketWith('200');
  await ann.dial('3006');
  await bob.answer();
  await bob.until('PSP.isAnsweredCall()');
  await bob.ask('hold(true)');
  await Promise.all([ann.has('holdState', 2), bob.has('holdState', 1)]);
  await bob.ask('hold(false)');
  await talk();
});

test.skipIf(!kamailio)('offers that cross, are lost or can’t be taken leave the call as it was', async () => {
  const ann = await open('ann', '3007');
  await ann.dial('4001');
  const { invite, body } = await phone.answer();
  await ann.hears('ann');
  const offer = (change = (sdp: string) => sdp) => phone.request(invite, 'INVITE', { body: change(body) });
  /** An offer that overtakes an answer on its way has to be repeated. */
  const offerAgain = async () => {
    let answer: Awaited<ReturnType<typeof phone.next>> | undefined;
    const statusOfNext = async () => {
      offer();
      return (answer = await phone.next(200, 491)).status;
    };
    await expect.poll(statusOfNext, { interval: 500 }).toBe(200);
    return answer!.body;
  };
  const agree = async (direction: string) => {
    const wish = await phone.next('INVITE');
    expect(wish.body).toContain(`a=${direction}`);
    phone.reply(wish, 200, { body });
    await phone.next('ACK');
  };

  offer((sdp) => sdp.replace(/^(m=audio \d+ \S+).*/m, '$1 18'));
  await phone.next(488);
  await ann.hears('ann');

  // The phone makes an offer at the same moment. It never confirms the answer to it.
  await ann.ask('hold(true)');
  const first = await phone.next('INVITE');
  offer();
  await phone.next(491);
  phone.reply(first, 491);
  expect(await offerAgain()).toContain('a=sendonly');
  await agree('sendonly');
  await ann.has('holdState', 1);

  // The proxy has not found the phone. When the phone is back, it says so.
  await ann.ask('hold(false)');
  phone.reply(await phone.next('INVITE'), 408);
  await offerAgain();
  await agree('sendrecv');
  await ann.has('holdState', 0);
  await ann.hears('ann');

  // The next offer is lost without an answer.
  await ann.ask('hold(true)');
  await phone.next('INVITE');
  await offerAgain();
  await agree('sendonly');
  await ann.has('holdState', 1);

  // The phone asks for an offer, and hasn't answered that yet.
  phone.request(invite, 'INVITE');
  await phone.next(200);
  await ann.ask('hold(false)');
  await ann.has('waitingForHold', -1);
  phone.request(invite, 'ACK', { body });
  await agree('sendrecv');
  await ann.has('holdState', 0);
  await ann.hears('ann');
});

test.skipIf(!kamailio)(
  'whoever is called hears the caller also after an early hold was refused',
  async () => {
    const ann = await open('ann', '3008');
    await phone.call('3008', proxy!.plainPort, '<sip:4001@uc.test>');
    await ann.answer();
    const { invite, begin } = await phone.answered();
    // As there is no sound yet, the offer comes with an ICE restart.
    await ann.ask('hold(true)');
    phone.reply(await phone.next('INVITE'), 488);
    await ann.has('waitingForHold', 0);
    phone.request(invite, 'INVITE', { body: await begin() });
    await phone.next(200);
    await ann.hears('ann');
  },
);

test.skipIf(!kamailio)(
  'calls get their sound back after the network has changed unnoticed, also over a dead socket',
  { timeout: 180_000 },
  async () => {
    const talk = async (login: 'ann' | 'bob', number: string) => {
      const person = await open(login, number);
      await person.dial('4001');
      await phone.answer();
      await person.hears(login);
      return person;
    };
    const ann = await talk('ann', '3009');
    proxy!.freeze();
    const bob = await talk('bob', '3010');
    phone.hush();
    await phone.answer();
    await phone.answer();
    await Promise.all([ann.hears('ann'), bob.hears('bob')]);
  },
);

function withoutKeyTones(sdp: string): string {
  const types = [...sdp.matchAll(/^a=rtpmap:(\d+) telephone-event/gm)].map(([, type]) => type).join('|');
  return sdp
    .replace(new RegExp(`^a=(rtpmap|fmtp):(${types}) .*\r\n`, 'gm'), '')
    .replace(/^m=audio .*/m, (line) => line.replace(new RegExp(` (${types})\\b`, 'g'), ''));
}

test.skipIf(!kamailio)('a phone that refuses, answers late or twice, and takes no key tones', async () => {
  const ann = await open('ann', '3004');
  const { page } = ann;
  const hangUp = async () => {
    await ann.ask('hangup()');
    phone.reply(await phone.next('BYE'), 200);
    await ann.has('callId');
  };

  // One phone plays an announcement, and two others answer at once. The second answer is ended, and the first stays.
  await ann.dial('4001');
  const invite = await phone.next('INVITE');
  phone.reply(invite, 183, { body: await phone.answerTo(invite) }, 'announcement');
  await ann.hears('ann');
  phone.hush();
  await ann.hears();
  const answer = { body: withoutKeyTones(await phone.answerTo(invite)) };
  phone.reply(invite, 200, answer);
  await phone.next('ACK');
  phone.reply(invite, 200, answer, 'another');
  const end = await phone.next('BYE');
  expect(header(end, 'To')).toContain('tag=another');
  phone.reply(end, 200);
  await ann.hears('ann');

  // The line can't send key tones.
  await ann.ask(`sendDtmf('1#')`);
  for (const key of ['1', '#']) {
    const info = await phone.next('INFO');
    expect(info.body).toContain(`Signal=${key}\r\n`);
    phone.reply(info, 200);
  }
  await ann.has('dtmfHistory', '1#');
  await ann.ask(`sendDtmf('2')`);
  phone.reply(await phone.next('INFO'), 415);

  await ann.ask('hold(true)');
  const hold = await phone.next('INVITE');
  expect(hold.body).toContain('a=sendonly');
  await ann.hears();
  phone.reply(hold, 488);
  await page.getByText('The other side has refused. The call goes on as it was.').waitFor();
  await ann.hears('ann');
  await ann.has('waitingForHold', 0);
  await ann.has('dtmfHistory', '1#');

  // While she talks to somebody else, the phone gets no sound, whatever its offers say.
  await ann.ask(`conference('4002')`);
  phone.reply(await phone.next('INVITE'), 488);
  await phone.answer();
  await ann.has('holdState', 1, 0);
  await ann.ask('hangup()');
  phone.reply(await phone.next('BYE'), 200);
  await ann.has('holdState', 1);
  await ann.ask('hold(false)');
  await ann.has('holdState', 0);
  await ann.hears('ann');

  // The phone refers the call to somebody else. Codes and additional headers are refused, a colleague is called, and
  // for any other number the user is asked.
  const refer = (to: string) => phone.request(invite, 'REFER', { headers: [['Refer-To', to]] });
  for (const trick of [
    '*21*4005%23@uc.test',
    '%252A21%252A4005%2523@uc.test',
    '4002@uc.test?Replaces=a%0D%0ARoute%3A%20%3Csip%3Aelsewhere.test%3E',
  ]) {
    refer(`<sip:${trick}>`);
    for (const status of [100, 603]) {
      const notice = await phone.next('NOTIFY');
      expect(notice.body).toContain(String(status));
      phone.reply(notice, 200);
    }
  }
  refer('<tel:4900123457>');
  await phone.next(202);
  await page.getByRole('button', { name: 'Call', exact: true }).click();
  phone.reply(await phone.next('INVITE'), 404);
  await page.getByText('Call transfer failed!').waitFor();
  await page.getByRole('button', { name: 'OK' }).click();
  await ann.hears('ann');
  refer('<tel:4900123456>');
  await phone.next(202);
  const question = page.getByText('wants to connect you with 4900123456');
  await question.waitFor();
  phone.request(invite, 'BYE');
  await phone.next(200);
  // The question before may still be sliding out.
  await page.locator('.notif-display').getByRole('button', { name: 'Call', exact: true }).click();
  const { invite: referred } = await phone.answer();
  expect(referred.target).toMatch(/^sip:4900123456@uc.test/);
  await ann.has('displayNumber', '4900123456');
  await ann.hears('ann');
  const colleague = '<sip:4002;phone-context=+49900123@uc.test>';
  phone.request(referred, 'REFER', { headers: [['Refer-To', colleague]] });
  const { invite: last } = await phone.answer();
  expect(last.target).toMatch(/^sip:4002@uc.test/);
  await ann.has('displayNumber', '4002');
  phone.reply(await phone.next('BYE'), 200);
  await hangUp();
  // A second phone has answered too.
  phone.reply(last, 200, { body: await phone.answerTo(last) }, 'another');
  const lastEnd = await phone.next('BYE');
  expect(header(lastEnd, 'To')).toContain('tag=another');
  phone.reply(lastEnd, 200);

  // An answer that comes at the same moment as the hang-up.
  await ann.dial('4001');
  const late = await phone.next('INVITE');
  phone.reply(late, 180);
  await ann.has('callState', 3);
  await ann.ask('hangup()');
  phone.reply(await phone.next('CANCEL'), 200);
  phone.reply(late, 200, { body: await phone.answerTo(late) });
  await phone.next('ACK');
  phone.reply(await phone.next('BYE'), 200);

  // Phone numbers in the place of addresses.
  const from = '<tel:+4930123;phone-context=+49>';
  await phone.call('3004', proxy!.plainPort, from);
  expect(header(await phone.next(180), 'From')).toBe(`${from} ;tag=one`);
  await ann.has('displayNumber', '+4930123');

  // The line accepts one device. After a reload, the page counts as the same one.
  await page.reload();
  await logIn(page, 'ann');
  await ann.until('PSP.isPSPReady()');
});
