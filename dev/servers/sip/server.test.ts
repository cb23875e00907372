/*
 * Drives the SIP server over real web sockets with messages composed by hand, and checks both the
 * answers and the state of the company behind them. Each test gets a new company in which
 * everybody is idle, while one sound offer is made beforehand and shared. The client keeps what it
 * hears until a test takes it. Its requests go out either bare or through a full round of
 * challenge and signature.
 */
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { softphoneOf } from '../company/account.ts';
import { answer, dial, hangUp, legsOf } from '../company/calls/index.ts';
import { change } from '../company/presence.ts';
import { startCompany, type Running } from '../start.ts';
import { Media } from './media.ts';
import { parse } from './message.ts';
import { decode, encode, note } from './samples.ts';

let servers: Running;
let offer: string;
beforeAll(async () => {
  const media = new Media('127.0.0.1', () => {});
  // Only the text of the offer is needed, so the media that made it can close at once.
  offer = await media.offer();
  media.close();
});
beforeEach(async () => {
  servers = await startCompany({ softphones: true });
  // Any other state could refuse a call before the point under test: the table of refusals below
  // expects 480 for a phone that is off and 486 for a busy one.
  for (const person of servers.company.people.values())
    change(servers.company, person, { phone: 'idle', statusId: 1 });
});
// Also ends the connections that tests leave open, as closing the servers stops the front.
afterEach(() => servers.close());

const person = (login: string) => servers.company.names.get(login)!;
const md5 = (text: string) => createHash('md5').update(text).digest('hex');

interface Asking {
  target?: string;
  /** The line that the request names, and the credentials with which it is signed. */
  line?: string;
  password?: string;
  more?: string[];
  body?: string;
}

/** A message in one form, whichever it came in. A refusal of nonsense lacks too much for that. */
function plain(text: string): string {
  if (text.startsWith('SIP/2.0 400')) return text;
  const { method, target, status, headers, body } = parse(text);
  // Names become lower case here, so the patterns in the tests look for "contact:" and "from:" in
  // that form.
  const lines = headers.map(([name, value]) => `${name.toLowerCase()}: ${value}`);
  return [status ? `SIP/2.0 ${status}` : `${method} ${target}`, ...lines, '', body].join('\r\n');
}

/** Ann's softphone, written by hand. */
async function connect() {
  const socket = new WebSocket(`ws://127.0.0.1:${servers.port}`, 'sip');
  const heard: string[] = [];
  // Listens before the socket is open, so that no early message is lost.
  socket.on('message', (data: Buffer) => heard.push(plain(String(data))));
  await once(socket, 'open');
  let cseq = 0;

  // Waits for a message that matches, takes out the first such one and leaves the others. Tests
  // can therefore ask for messages in another order than they came in; if none comes, the poll
  // fails the test.
  async function next(start: RegExp): Promise<string> {
    await expect.poll(() => heard.some((text) => start.test(text)), { interval: 5 }).toBe(true);
    return heard.splice(
      heard.findIndex((text) => start.test(text)),
      1,
    )[0]!;
  }
  // Passes over a provisional 100, but not a 180, which tells that the other side rings. The three
  // digits follow the eight characters of "SIP/2.0 ".
  const status = async () => Number((await next(/^SIP\/2\.0 (?!100)/)).slice(8, 11));

  function send(
    method: string,
    { target = 'sip:uc.test', line = '82001', more = [], body = '' }: Asking,
  ): void {
    // The Via line raises the counter and the CSeq line repeats it, so their order matters. The
    // Call-ID is the same on all sockets, which lets a second connection speak of a call that the
    // first one began.
    const head = [
      `${method} ${target} SIP/2.0`,
      `Via: SIP/2.0/WS a.invalid;branch=z9hG4bK${++cseq}`,
      `From: <sip:${line}@uc.test>;tag=a`,
      `To: <${method === 'REGISTER' ? `sip:${line}@uc.test` : target}>`,
      'Call-ID: one',
      `CSeq: ${cseq} ${method}`,
      `Contact: <sip:${line}@a.invalid;transport=ws>`,
    ];
    socket.send([...head, ...more, '', body].join('\r\n'));
  }

  /** Sends a request, answers the challenge, and gives the next status. */
  async function ask(method: string, asking: Asking = {}): Promise<number> {
    const {
      target: uri = 'sip:uc.test',
      password = softphoneOf(servers.company, person('ann'))!.zrgSipPassword,
    } = asking;
    // The first try carries no credentials and should draw a 401 or 407, whose realm and nonce go
    // into the signature of the second.
    send(method, asking);
    const [, realm, nonce] = /realm="(\S+)", nonce="(\w+)"/.exec(await next(/^SIP\/2\.0 40[17]/))!;
    const proof = md5(
      `${md5(`82001:${realm}:${String(password)}`)}:${nonce}:00000001:c:auth:${md5(`${method}:${uri}`)}`,
    );
    const credentials =
      `${method === 'REGISTER' ? '' : 'Proxy-'}Authorization: Digest username="82001", realm="${realm}", ` +
      `nonce="${nonce}", uri="${uri}", response="${proof}", qop=auth, cnonce="c", nc=00000001`;
    send(method, { ...asking, more: [credentials, ...(asking.more ?? [])] });
    return status();
  }
  const call = (number: string, asking?: Asking) =>
    ask('INVITE', { target: `sip:${number}@uc.test`, body: offer, ...asking });
  return { socket, next, status, send, ask, call };
}

/**
 * Gives 0 before the first registration as well as after the last has ended, when an empty set
 * stays behind.
 */
const registered = () => servers.company.phones.get(person('ann'))?.size ?? 0;

test.each<[string, Asking, number, number]>([
  ['the right password', {}, 200, 1],
  ['a wrong password', { password: 'pw1' }, 403, 0],
  ['another’s line', { line: '82002' }, 403, 0],
  ['a time that is none', { more: ['Expires: soon'] }, 400, 0],
])('a registration with %s', async (_, asking, status, phones) => {
  const ann = await connect();
  expect([await ann.ask('REGISTER', asking), registered()]).toEqual([status, phones]);
});

test('a binding ends on request, with its time, and with its socket', async () => {
  const ann = await connect();
  // The socket's closing must come last, as each round registers again over the same socket. The
  // second round refreshes the binding with 0.05 seconds, so its timer runs out after 50 ms.
  for (const end of [
    () => ann.ask('REGISTER', { more: ['Expires: 0'] }),
    () => ann.ask('REGISTER', { more: ['Expires: 0.05'] }),
    () => ann.socket.close(),
  ]) {
    await ann.ask('REGISTER');
    expect(registered()).toBe(1);
    await end();
    await expect.poll(registered).toBe(0);
  }
});

test.each<[string, string, Asking, Parameters<typeof change>[2], number]>([
  ['a wrong password', '2002', { password: 'pw1' }, {}, 403],
  ['another’s line', '2002', { line: '82003' }, {}, 403],
  ['nobody’s number', '77', {}, {}, 404],
  ['a phone that is off', '2002', {}, { phone: 'offline' }, 480],
  ['somebody busy', '2002', {}, { phone: 'in a call' }, 486],
  ['an offer without sound', '2002', { body: 'v=0\r\n' }, {}, 488],
])('a call is refused for %s', async (_, number, asking, doing, status) => {
  change(servers.company, person('bob'), doing);
  expect(await (await connect()).call(number, asking)).toBe(status);
  // A refusal must not leave a half-made call behind in the company.
  expect(servers.company.calls.size).toBe(0);
});

test('a call that rings is declined, cancelled, or answered; that one goes on over the next socket', async () => {
  const { company } = servers;
  const bobs = () => legsOf(company, person('bob'))[0]!;
  const ann = await connect();
  await ann.ask('REGISTER');
  expect(await ann.call('2002')).toBe(180);
  hangUp(company, bobs());
  expect(await ann.status()).toBe(603);

  await ann.call('2002');
  ann.send('CANCEL', { target: 'sip:2002@uc.test' });
  // The 200 answers the CANCEL itself, and the 487 then ends the INVITE that it cancelled.
  expect([await ann.status(), await ann.status(), company.calls.size]).toEqual([200, 487, 0]);

  await ann.call('2002');
  answer(company, bobs());
  const answered = await ann.next(/^SIP\/2\.0 200/);
  expect(answered).toContain('p-asserted-identity: "Bob Hale" <sip:2002@uc.test>');
  // The address that the server gave for this call. Requests within the call go there, as the BYE
  // at the end does.
  const target = /^contact: .*<(sip:.*)>/m.exec(answered)![1]!;
  expect(person('ann').now.phone).toBe('in a call');
  // Drops the connection without a goodbye. The registration ends with it, but the call has to
  // survive.
  ann.socket.terminate();
  await expect.poll(registered).toBe(0);
  const back = await connect();
  expect(await back.ask('BYE', { password: 'pw1' })).toBe(403);
  expect(company.calls.size).toBe(1);
  // The right signature brings the call over to this socket, yet the request goes to the general
  // address and not to the call's own, so it ends nothing. The next BYE needs no signature, as the
  // call now belongs to this connection.
  expect(await back.ask('BYE')).toBe(404);
  back.send('BYE', { target });
  expect(await back.status()).toBe(200);
  expect([company.calls.size, person('ann').now.phone]).toEqual([0, 'idle']);
});

test('a registered softphone rings with the desk phone, until the caller gives up', async () => {
  const ann = await connect();
  await ann.ask('REGISTER');
  const bobs = dial(servers.company, person('bob'), '2001');
  expect(await ann.next(/^INVITE sip:82001@a\.invalid/)).toContain('from: "Bob Hale" <sip:2002@uc.test>');
  // The softphone comes first and the desk phone second; both ring for one call.
  expect(legsOf(servers.company, person('ann')).map(({ phone }) => phone.number)).toEqual(['82001', '2001']);
  hangUp(servers.company, bobs);
  await ann.next(/^CANCEL/);
});

test('what is no SIP gets 400, and the server lives on', async () => {
  const ann = await connect();
  const nonsense = [
    () => ann.socket.send('GET / HTTP/1.1\r\n\r\n'),
    () => ann.socket.send('INVITE sip:2002@uc.test SIP/2.0\r\nVia: x\r\n\r\n'),
    () => ann.send('OPTIONS', { more: ['no colon'] }),
    () => ann.send('OPTIONS', { more: ['Content-Length: 99'] }),
  ];
  // All go over one socket, so each 400 also shows that the nonsense before it didn't break the
  // connection.
  for (const send of nonsense) {
    send();
    expect(await ann.status()).toBe(400);
  }
  expect(await ann.ask('REGISTER')).toBe(200);
});

test('an offer says of itself as a whole that this side only answers, which is where Firefox looks', () => {
  // What precedes the first "m=" line holds for the whole session.
  expect(offer.split('m=')[0]).toContain('a=ice-lite');
});

test('sound comes through the telephone’s encoding nearly as it was', () => {
  // The third of five frames holds samples 320 to 479 of 800, where the tone already fades from
  // 0.8 to about 0.54 of its strength.
  const frame = note([440], 5, 0.9)[2]!;
  const back = decode(encode(frame));
  // The encoding has 16 steps for each doubling, so errors grow with the sound. They are measured
  // against the size with the encoder's offset of 132, which also avoids a division by zero in
  // silence.
  const errors = [...frame].map((sample, at) => Math.abs(sample - back[at]!) / (Math.abs(sample) + 132));
  expect(Math.max(...errors)).toBeLessThan(1 / 16);
  // Silence and both extremes: the two loudest samples are cut to 32,635 and differ only in the
  // sign bit.
  expect([...encode(Int16Array.of(0, 32_767, -32_768))]).toEqual([0xff, 0x80, 0x00]);
});
