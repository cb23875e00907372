import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Messenger, type Message } from '../../core/bus.ts';
import { Locale } from '../../core/locale.ts';
import { platformWith } from '../../core/platform.fixture.ts';
import { slots } from '../../core/slots.ts';
import { SERVICES } from '../../server/services/index.ts';
import { getExternalContacts } from './external.ts';

const names = ['Ann Smith', 'Bob Smithers', 'Eve Smitt', 'Dan Small'];
const mapping = { firstName: 'gn', lastName: 'sn', pictureUrl: 'photo', channelsServiceEnabled: 'team' };

/** What the server was asked, and the answers it gives. */
let asked: string[];
let answer: (text: string) => unknown;
let told: Message[];
let day = Date.now();
const listener = (message: Message) => told.push(message);

const search = (text: string, immediately = false) => {
  const found = getExternalContacts(text, 0, true, immediately);
  return typeof found === 'number' ? found : found.map(({ lastName }) => lastName).join(' ');
};
const wait = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);

beforeEach(() => {
  // Further on than any answer is remembered.
  vi.useFakeTimers({ now: (day += 86_400_000) });
  Object.assign(Locale, { S: {} });
  [asked, told] = [[], []];
  answer = (text) => {
    const hits = names.filter((name) => name.toLowerCase().includes(text));
    const contacts = hits.map((name) => ({ gn: name.split(' ')[0], sn: name.split(' ')[1], photo: 7 }));
    // A list of one comes as its entry, and flags as texts.
    const found = contacts.length === 1 ? contacts[0] : contacts;
    return { contacts: found, mapping, sizeLimitExceeded: String(text === 'sm') };
  };
  SERVICES.getExternalContacts = async (text) => {
    asked.push(text);
    return answer(text);
  };
  Messenger.addAppMessageListenerFunc(listener);
});
afterEach(() => {
  Messenger.removeAppMessageListenerFunc(listener);
  vi.useRealTimers();
});

test('the server is asked once somebody has stopped typing; longer texts then need no server', async () => {
  for (const text of ['smi', 'smit', 'smi']) {
    expect(search(text)).toBe(-1);
    await wait(2);
  }
  expect(asked).toEqual([]);
  await wait(1.1);
  expect(asked).toEqual(['smi']);
  expect(told).toEqual([{ name: 'extcontacts', type: 'list', query: 'smi', success: true, count: 3 }]);
  expect(['smi', 'smit', 'smith', 'smithe', 'smi'].map((text) => search(text))).toEqual([
    'Smith Smithers Smitt',
    'Smith Smithers Smitt',
    'Smith Smithers',
    'Smithers',
    'Smith Smithers Smitt',
  ]);
  await wait(900);
  expect(search('smi')).toBe(-1);
});

test('a truncated answer or a failure isn’t reused for longer texts', async () => {
  search('sm', true);
  await wait(0);
  expect([search('sm'), search('sma')]).toEqual([-3, -1]);
  await wait(3);
  expect(search('sma')).toBe('Small');

  answer = () => Promise.reject(new Error('down'));
  search('bob', true);
  await wait(1);
  expect([search('bob'), search('bobb')]).toEqual([-2, -1]);
  answer = () => ({ contacts: [{ gn: 'Bob' }] });
  await wait(5);
  expect([search('bobb'), search('bob')]).toEqual([-2, -1]);
  expect(asked).toEqual(['sm', 'sma', 'bob', 'bobb']);
});

test('if no known hit matches a longer text, the server is asked, unless it has found nobody before', async () => {
  answer = (text) => ({ contacts: text === 'nix' ? [] : { gn: 'José', sn: 'Ruiz' }, mapping });
  for (const text of ['jos', 'jose', 'nix']) {
    search(text, true);
    await wait(0);
  }
  expect(['jose', 'nixe'].map((text) => search(text))).toEqual(['Ruiz', '']);
});

test('a text that is too short, or has a cached answer, cancels the pending search', async () => {
  search('ann', true);
  await wait(0);
  for (const last of ['e', '', 'ann', ' e ']) {
    search('eve');
    search(last);
    await wait(4);
  }
  expect(asked).toEqual(['ann']);
  expect(getExternalContacts('eve')).toEqual([]);
});

test('what somebody types to dial is searched for as well, and its keys stay out of the log', async () => {
  const lines: string[] = [];
  slots.PLATFORM_PLUGIN = platformWith({ log: (_level, _tag, text) => lines.push(text) });
  search('2800,,4711#', true);
  await wait(0);
  slots.PLATFORM_PLUGIN = null;
  expect(lines.join()).toContain('2800');
  expect(lines.join()).not.toContain('4711');
});

test('hits are contacts of their own kind', async () => {
  getExternalContacts('smitt', 0, true, true);
  await wait(0);
  expect(getExternalContacts('smitt')).toMatchObject([
    { id: 'External_smitt_#0', isExternal: true, firstName: 'Eve', pictureUrl: '7' },
  ]);
  answer = () => ({ contacts: 'nobody', mapping });
  getExternalContacts('xx', 0, true, true);
  await wait(0);
  expect(getExternalContacts('xx')).toEqual([]);
});
