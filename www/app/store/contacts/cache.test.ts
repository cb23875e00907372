import { roof } from '../../core/roof.ts';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Messenger, type Message } from '../../core/bus.ts';
import { PRESENCE } from '../../presence/index.ts';
import { known } from '../../presence/known.ts';
import { ContactCache } from './cache.ts';
import type { ContactFull } from './types.ts';
import { PHONE_CACHE } from '../numbers/phone-index.ts';

Object.assign(roof, { PRESENCE });

let cache: ContactCache;
let heard: string[];
const listener = (message: Message) => {
  if (message.name !== 'contactsmodel') return;
  heard.push(message.type === 'contact' ? `contact ${message.data.id}` : message.type);
};

beforeEach(() => {
  vi.useFakeTimers();
  heard = [];
  Messenger.addAppMessageListenerFunc(listener);
  cache = new ContactCache('contactsmodel');
});
afterEach(() => {
  cache.release();
  Messenger.removeAppMessageListenerFunc(listener);
  // What is still posted would reach the next test.
  vi.runAllTimers();
  vi.useRealTimers();
});

const person = (
  id: string,
  firstName: string,
  number = '',
  more: Partial<ContactFull> = {},
): ContactFull => ({
  id,
  firstName,
  phones: { phone: [{ number }] },
  ...more,
});

/** What listeners have heard since the last question. */
function news(): string[] {
  vi.runAllTimers();
  return heard.splice(0);
}

test('a number that moves to somebody else, and a new name, show at the next call', () => {
  cache.updateMulti([person('1', 'Ann', '5201'), person('2', 'Bob', '5202')]);
  expect(news()).toEqual(['list']);
  cache.updateMulti([person('1', 'Anna', '5209'), person('2', 'Bob', '5201'), person('3', 'Cy')]);
  expect(news().toSorted()).toEqual(['contact 1', 'contact 2', 'list']);
  const nameFor = (number: string) => PHONE_CACHE.getContact(number)?.firstName;
  expect(['5201', '5202', '5209'].map(nameFor)).toEqual(['Bob', undefined, 'Anna']);
  expect(cache.deleteContacts(['2', 'unknown'])).toEqual(['2']);
  expect(nameFor('5201')).toBeUndefined();
  expect(cache.query('').map(({ firstName }) => firstName)).toEqual(['Anna', 'Cy']);
  expect(news()).toEqual([]);
});

test('an address belongs to the first of the own node; a login to the last who has it', () => {
  const shared = {
    primaryEmail: 'Team@UC.test',
    ferrunGuid: 'g1',
    presences: { presence: [{ login: 'team', presenceType: 'VorlundRAD' }] },
  };
  const ids = ['x1#7', 'b', '20', 'x2#8', '3'];
  cache.updateMulti(ids.map((id) => person(id, id, '', shared)));
  // Ids that are numbers come first, by value, then the others in the order in which they were added.
  expect(cache.getAllByPrimaryEmail('team@uc.test').map(({ id }) => id)).toEqual([
    '3',
    '20',
    'x1#7',
    'b',
    'x2#8',
  ]);
  cache.deleteContacts(['3', '20']);
  expect(cache.getAllByPrimaryEmail('team@uc.test').map(({ id }) => id)).toEqual(['b', 'x1#7', 'x2#8']);
  expect(cache.getByLogin('Team')?.id).toBe('x2#8');
  expect(cache.getByFerrunGuid('G1')?.id).toBe('x2#8');
  expect(cache.getAllByPrimaryEmail('nobody@uc.test')).toEqual([]);
});

test('a changed login ends the presence subscription of the old one', () => {
  PRESENCE.replacePresence('list', [{ login: 'ann' }]).catch(() => {});
  known.set('ann', { id: 'ann' });
  const withLogin = (login?: string) => [
    person('1', 'Ann', '', { presences: { presence: [{ login, presenceType: 'VorlundRAD' }] } }),
  ];
  const isKnown = [undefined, 'ann', 'ann', 'anna'].map((login) => {
    cache.updateMulti(withLogin(login));
    return known.has('ann');
  });
  expect(isKnown).toEqual([true, true, true, false]);
});

test('the address book tells what has changed in it, and nothing else', () => {
  const book = [person('Personal_1', 'Ann', '0171'), person('Personal_2', 'Bob', '0172')];
  const copy = () => structuredClone(book);
  cache.updatePersonal(copy());
  expect(news()).toEqual(['list']);
  cache.query('ann');
  cache.updatePersonal(copy());
  expect(news()).toEqual([]);
  book[1]!.firstName = 'Bo';
  cache.updatePersonal(copy());
  expect(news()).toEqual(['contact Personal_2']);
  book.pop();
  cache.updatePersonal(copy());
  expect(news()).toEqual(['list']);
  expect(PHONE_CACHE.getContact('0172')).toBeNull();
});
