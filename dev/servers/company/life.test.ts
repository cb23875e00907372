/*
 * Drives the simulated colleagues with a fake clock and checks what their automatic behaviour does
 * to calls, presence and chat. Each test gets a fresh company in which Ann alone has a session, so
 * the simulation leaves her phone to her and acts for the others. Life ticks once a second, and
 * time passes only through advanceTimersByTime, so every outcome falls on a whole tick.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { accountOf } from './account.ts';
import { dial, otherLegs } from './calls/index.ts';
import { openRoom, say } from './chat.ts';
import { foundCompany, type Company } from './company.ts';
import { startLife } from './life.ts';
import type { Person } from './people.ts';
import { randomRow } from './random.ts';
import { makeSession } from './sessions.ts';

let company: Company;
let ann: Person;
let end: () => void;

beforeEach(() => {
  // Has to come before startLife, whose interval would otherwise run on the real clock.
  vi.useFakeTimers();
  company = foundCompany({});
  ann = company.names.get('ann')!;
  company.sessions.add(makeSession(ann, 'device', 'test'));
  end = startLife(company);
});
afterEach(() => {
  end();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

test('a colleague takes a call, and gives up where nobody does', () => {
  const own = dial(company, ann, '2002');
  const [bobs] = otherLegs(own);
  // A call from Ann is answered after more than 3 seconds. The tick at 3000 ms finds exactly 3 and
  // waits, so Bob answers at 4000 ms, between the two checks.
  vi.advanceTimersByTime(2000);
  expect(bobs!.state).toBe('ringing');
  vi.advanceTimersByTime(3000);
  expect([own.state, bobs!.state]).toEqual(['talking', 'talking']);

  const knocking = dial(company, company.names.get('jonas')!, '2001');
  vi.advanceTimersByTime(20_000);
  // Both limits are compared with ">", so at exactly 20 seconds neither the mailbox (20) nor the
  // caller's patience (30) has taken effect. Ann's answered call outlasts both, as a call with a
  // real member has endless patience.
  expect(knocking.state).toBe('calling');
  vi.advanceTimersByTime(20_000);
  expect([...company.calls.values()]).toEqual([own.party.call]);
});

test('Bob and Dev stay within reach, and nobody who signs in is busy without a call', () => {
  vi.spyOn(Math, 'random').mockImplementation(randomRow(1));
  const busy = () => [...company.people.values()].filter(({ now }) => now.phone === 'in a call');
  const seen = new Set<string>();
  // Pretended calls last 30 seconds, so nobody may be busy at second 2000. The loop then goes on
  // until somebody is, since the steps below need such a person.
  for (let second = 0; second < 2000 || (!busy().length && second < 4000); second++) {
    vi.advanceTimersByTime(1000);
    for (const { login } of busy()) seen.add(login);
  }
  expect(['bob', 'dev'].filter((login) => seen.has(login))).toEqual([]);

  const [person] = busy();
  // The session makes this person real, which ends the pretended call at the next tick, before its
  // 30 seconds are over.
  company.sessions.add(makeSession(person!, 'device', 'test'));
  vi.advanceTimersByTime(1000);
  expect(person!.now.phone).toBe('idle');
});

test('a colleague answers a message, once', () => {
  // With this value, nobody leaves in the meantime.
  vi.spyOn(Math, 'random').mockReturnValue(0.5);
  ann.now.signedIn = true;
  openRoom(company, ann, 1, 'bob@uc.test');
  const [room] = company.rooms.values();
  const message = { roomId: room!.id, from: ann.address, time: 1, message: 'Hi', messageId: '1' };
  say(company, room!, ann, message);
  vi.advanceTimersByTime(5000);
  expect(room!.last!.from.login).toBe('bob');
  const { time } = room!.last!;
  vi.advanceTimersByTime(20_000);
  // The clock has moved on by 20 ticks, so a second answer would carry a later time.
  expect(room!.last!.time).toBe(time);
});

test('an app that has its chat on the cloud alone is in no room, and whoever asks for one is refused', () => {
  const [hugo, bob] = [company.names.get('hugo')!, company.names.get('bob')!];
  // Ann is signed in, so her absence can't be the reason why she is left out of the rooms.
  ann.now.signedIn = true;
  company.chat = 'cloud';
  openRoom(company, hugo, 1, ann.address);
  expect(company.rooms.size).toBe(0);
  openRoom(company, hugo, 2, `${ann.address},${bob.address}`);
  expect([...company.rooms.values()].map(({ members }) => [...members])).toEqual([[hugo, bob]]);
});

test('who is moved from the cloud’s chat to the company’s is greeted there, and not after the way back', () => {
  company.chat = 'cloud';
  const [session] = company.sessions;
  Object.assign(session!, { link: { send() {}, close() {} }, services: new Set(['chat']) });
  ann.now.signedIn = true;
  const { info } = accountOf(company, ann);
  info.ferrunEnabledOnServer = false;
  vi.advanceTimersByTime(10_000);
  expect(company.rooms.size).toBe(1);
  info.ferrunEnabledOnServer = true;
  // Greetings are tried at each tick, so this gives 60 chances for another room to appear.
  vi.advanceTimersByTime(60_000);
  expect(company.rooms.size).toBe(1);
});
