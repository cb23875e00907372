import { connectFloors } from '../../application/floors.ts';
import { expect, test, vi } from 'vitest';
import { useDatastore, type DataStore } from '../../store/datastore.ts';
import { CONTACTS } from '../../store/contacts/index.ts';
import { CommsFailError } from '../errors.ts';
import { getContact } from './contact.ts';
import { user } from './state.ts';

connectFloors();

test('until the directory can be asked again, the account says who the user is', async () => {
  const done = async () => {};
  useDatastore({ getInitPromise: done, setValue: done } as unknown as DataStore);
  user.account = { contactID: 'c1', firstName: 'Ann' };
  const inDirectory = { id: 'c1', jobTitle: 'Head of Sales' };
  const fail = () => CommsFailError.Reject({ status: 500, statusText: '', body: '' });
  Object.assign(CONTACTS, { getContact: vi.fn(async () => inDirectory).mockImplementationOnce(fail) });
  vi.useFakeTimers();
  expect(await getContact(true)).toMatchObject({ id: 'c1', firstName: 'Ann' });
  await vi.advanceTimersByTimeAsync(5000);
  vi.useRealTimers();
  expect(user.contact).toEqual(inDirectory);
});
