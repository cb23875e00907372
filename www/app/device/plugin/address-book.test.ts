import { expect, test, vi } from 'vitest';
import { IMAGE_CACHE } from '../../store/image-cache.ts';
import { Locale } from '../../core/locale.ts';
import { addressBook, addressBookAnswers } from './address-book.ts';
import type { AddressBookEntry } from './device-contact.ts';
import { nativePart } from './native.fixture.ts';
import { permissionsCallback } from './permissions.ts';

Locale.S = {
  Main: 'Main',
  HomeField: 'Home',
  WorkField: 'Work',
  MobileField: 'Mobile',
  OtherField: 'Other',
} as typeof Locale.S;

const withPermission = { hasPermissions: () => true };

test.each<[string | null | undefined, string, string]>([
  ['Anna', '', 'Anna'],
  ['Anna Maria Berg', 'Anna', 'Maria Berg'],
  ['', '', ''],
  [null, '', ''],
])('%j in the address book is %j and %j', (displayName, firstName, lastName) => {
  expect(addressBook.convertDeviceContact({ id: 1, displayName })).toMatchObject({ firstName, lastName });
});

test('numbers and addresses are labelled by kind, and a picture goes to the cache', () => {
  const store = vi.spyOn(IMAGE_CACHE, 'setCachedImageFromHash').mockResolvedValue();
  const entries = [1, '2', 3, 7, 12, undefined].map((type) => ({ type, value: `${type}` }));
  const contact = addressBook.convertDeviceContact({
    id: 17,
    displayName: 'Anna Berg',
    phoneNumbers: [...entries, null as never],
    emails: entries,
    imageDataUrl: 'data:image/png;base64,QUJD',
  });
  const labels = (list: { name?: string }[] = []) => list.map(({ name }) => name).join();
  expect(labels(contact.phones?.phone)).toBe('Home,Mobile,Work,Other,Main,Other');
  expect(labels(contact.emails?.email)).toBe('Home,Work,Other,Other,Main,Other');
  expect(contact).toMatchObject({ id: 'Personal_17', devicePictureUrl: 'deviceContactImage17' });
  expect(contact.phones?.phone?.[0]).toEqual({ name: 'Home', number: '1', dialType: 'Phone' });
  expect(store.mock.calls).toEqual([['deviceContactImage17', 'data:image/jpeg;base64,QUJD']]);
  store.mockRestore();
});

test('5,000 contacts leave the page time for others, and a broken one is left out', async () => {
  // Each picture takes as long as on a phone, by a fake clock.
  let time = 0;
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => time);
  const store = vi.spyOn(IMAGE_CACHE, 'setCachedImageFromHash').mockImplementation(async () => {
    time += 0.1;
  });
  const entries: (AddressBookEntry | null)[] = Array.from({ length: 5000 }, (_, id) => ({
    id,
    displayName: `First Last${id}`,
    imageDataUrl: 'data:image/jpeg;base64,QUJD',
  }));
  entries[2500] = null;
  nativePart({ ...withPermission, readContacts: () => addressBookAnswers.readContacts(entries) });
  let turns = 0;
  const others = setInterval(() => turns++, 0);
  const contacts = await addressBook.getDeviceContacts();
  clearInterval(others);
  clock.mockRestore();
  store.mockRestore();
  expect(contacts).toHaveLength(4999);
  expect(contacts.at(-1)).toMatchObject({ id: 'Personal_4999', lastName: 'Last4999' });
  expect(turns).toBeGreaterThan(20);
});

test('a refused or missing address book rejects, and the next request is served', async () => {
  nativePart({ requestUserPermissions: (_, code) => permissionsCallback(code, [false]) });
  await expect(addressBook.getDeviceContacts()).rejects.toBeUndefined();
  const answers = [undefined, []];
  const calls = nativePart({
    ...withPermission,
    readContacts: () => addressBookAnswers.readContacts(answers.shift()),
  });
  await expect(addressBook.getDeviceContacts()).rejects.toThrow();
  expect(await addressBook.getDeviceContacts()).toEqual([]);
  expect(calls.filter(([name]) => name === 'readContacts')).toHaveLength(2);
});

test('concurrent requests for single contacts each get their own, by the phone’s ids', async () => {
  const asked: string[] = [];
  nativePart({
    readContact(id) {
      asked.push(id);
      setTimeout(() => addressBookAnswers.readContact(id === 'gone' ? null : { id, displayName: id }));
    },
  });
  const [first, gone, second] = await Promise.allSettled(
    ['Personal_17', 'Personal_gone', '18'].map(addressBook.getDeviceContact),
  );
  expect(asked).toEqual(['17', 'gone', '18']);
  expect([first, second]).toMatchObject([{ value: { lastName: '17' } }, { value: { lastName: '18' } }]);
  expect(gone!.status).toBe('rejected');
});

test('a contact goes into the address book with its cached picture', async () => {
  const picture = vi.spyOn(IMAGE_CACHE, 'getCachedImage').mockResolvedValue('data:image/png;base64,QQ==');
  const outcomes = [true, false];
  const calls = nativePart({ writeContact: () => outcomes.shift()! });
  const anna = { id: '1', firstName: 'Anna', pictureUrl: '/1.png' };
  expect(await addressBook.addContactToPersonalContacts(anna)).toBe(anna);
  expect(JSON.parse(calls[0]![1] as string)).toEqual({
    ...anna,
    base64Picture: 'data:image/png;base64,QQ==',
  });
  await expect(addressBook.addContactToPersonalContacts({ id: '2' })).rejects.toBe(
    'Failed to write contact to device',
  );
  picture.mockRestore();
});
