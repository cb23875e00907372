import { expect, test, vi } from 'vitest';
import { Device } from '../../server/settings/device.fixture.ts';

test.each([
  ['room', 't1'],
  ['no room', undefined],
])('on a disk with %s everybody is there, and the next start asks since %s', async (space, timestamp) => {
  await new Device().start();
  const { useDatastore } = await import('../datastore.ts');
  const { STORAGE } = await import('../storage.ts');
  const { SERVICES } = await import('../../server/services/index.ts');
  const { CONTACTS } = await import('../contacts/index.ts');
  const done = async () => {};
  const updateContacts = space === 'no room' ? () => Promise.reject(new Error('full')) : done;
  useDatastore({ loadContacts: done, clearContacts: done, updateContacts } as never);
  let stored: string | undefined;
  const setContactsTimestamp = async (text: string) => void (stored = text);
  Object.assign(STORAGE, { clearContactsTimestamp: done, setContactsTimestamp });
  const getContacts = vi.fn(async (ids: string[]) => ({ result: { contact: ids.map((id) => ({ id })) } }));
  const list = { modified: { contactId: ['x1', 'x2'] }, timestamp: 't1' };
  Object.assign(SERVICES, { getContacts, getChangedContacts: async () => ({ result: list }) });

  await CONTACTS.load();
  await CONTACTS.startSync();
  expect(CONTACTS.getContacts()).toHaveLength(2);
  expect([CONTACTS.isSyncDone(), getContacts.mock.calls.length, stored]).toEqual([true, 1, timestamp]);
});
