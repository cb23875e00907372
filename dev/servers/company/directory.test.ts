/*
 * These tests run against a company of 300 people that is started anew before each test and closed
 * after it. They reach it in two ways: over its port, as a client would, and directly through
 * `company.actions` and `company.company`, to change people or to look at state. The directory
 * tests first fetch a list or a file, then change somebody and compare what a second request
 * brings. The test of generated people doesn't use the running company.
 */
import { createDecipheriv } from 'node:crypto';
import { unzipSync } from 'fflate';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { startCompany, type Running } from '../start.ts';
import { ask, servlet } from '../strict-client.ts';
import { accountOf } from './account.ts';
import { makePeople } from './people.ts';

let company: Running;
beforeEach(async () => {
  company = await startCompany({ people: 300 });
});
afterEach(() => company.close());

const changes = async (req = {}) =>
  (
    await servlet(
      company.port,
      'synchronizeDirectoryContacts',
      req,
      'ann:pw1',
      'com.vorlund.kvt.ws.model.SynchronizeContacts',
    )
  ).result;

test('a client hears once of everybody, then of changes and leavers only', async () => {
  const all = await changes();
  // `changeList` sets `deletion` to a boolean, but it arrives here as text.
  expect(all).toMatchObject({ unmodified: { contactId: [] }, deletion: 'true' });
  expect(all.modified.contactId).toHaveLength(300);
  const people = await servlet(company.port, 'getDirectoryContacts', {
    contactIds: { contactId: all.modified.contactId },
  });
  // All 300 ids are asked for, but one answer holds no more than 200 records.
  expect(people.result.contact).toHaveLength(200);

  // The exact comparison matters: `unmodified` or `deletion` in this answer would mark a complete
  // list or leavers, though nothing has changed.
  expect(await changes({ timeStamp: all.timestamp })).toEqual({
    modified: { contactId: [] },
    timestamp: all.timestamp,
  });
  company.actions.changePerson({ person: 'bob', record: { lastName: 'Hale-Reed' } });
  company.actions.removePerson({ person: 'dev' });
  const some = await changes({ timeStamp: all.timestamp });
  expect(some).toEqual({
    modified: { contactId: ['c101'] },
    deletion: 'true',
    deleted: { contactId: ['c103'] },
    timestamp: some.timestamp,
  });
  // A time stamp of an earlier run says nothing about this one.
  expect((await changes({ timeStamp: 'earlier.7' })).modified.contactId).toHaveLength(299);
});

test('the whole directory comes as one encrypted file, once', async () => {
  const offer = async () =>
    (await servlet(company.port, 'getDirectoryContactFile', { timeStamp: '0001-01-01T00:00:00.000Z' }))
      .result;
  const first = await offer();
  const path = `GET ${new URL(first.fileUrl).pathname}`;
  // The order counts: the refused request must not use up the file, as ann's download still has to
  // work, and only her second one finds nothing.
  expect((await ask(company.port, path)).status).toBe(401);
  const { bytes } = await ask(company.port, path, { as: 'ann:pw1' });
  expect((await ask(company.port, path, { as: 'ann:pw1' })).status).toBe(404);

  const iv = Buffer.from('F7E3B95C1DA8642E9BC7305FA1D8E64B', 'hex');
  const decipher = createDecipheriv('aes-256-cbc', Buffer.from(first.encryptionKey, 'base64'), iv);
  // `unzipSync` finds the entry through the directory at the archive's end, so the lengths and
  // offsets from `zipOf` must be right.
  const files = unzipSync(Buffer.concat([decipher.update(bytes), decipher.final()]));
  const people = JSON.parse(Buffer.from(files['contacts.json']!).toString());
  expect(people).toHaveLength(300);
  expect(people[0]).toMatchObject({ id: 'c100', firstName: 'Ann' });
  expect(first.contacts.modified.contactId).toEqual([]);

  // If the file were written again for the second offer, its list of changes would be empty. That
  // bob is listed shows that the earlier file is still used, under a new key.
  company.actions.changePerson({ person: 'bob', record: { title: 'Head of Sales' } });
  const second = await offer();
  expect(second.encryptionKey).not.toBe(first.encryptionKey);
  expect(second.contacts.modified.contactId).toEqual(['c101']);
});

test('the same seed gives the same people, and each of 50,000 is told apart', () => {
  const people = makePeople(50_000, 3);
  for (const field of ['id', 'login', 'extension'] as const) {
    expect(new Set(people.map((person) => person[field])).size).toBe(50_000);
  }
  // Person 400 must not depend on how many people are made after them.
  expect(makePeople(500, 3)[400]!.lastName).toBe(people[400]!.lastName);
  expect(makePeople(500, 4).map(({ lastName }) => lastName)).not.toEqual(
    makePeople(500, 3).map(({ lastName }) => lastName),
  );
});

test('somebody’s phones and their configuration follow their new extension', async () => {
  const { names, configurationTokens } = company.company;
  const person = names.get('ann')!;
  // This is a function because the destinations must be worked out again after the change.
  const numbers = () => accountOf(company.company, person).destinations;
  configurationTokens.set('of a device', { person, number: '82001' });
  // Copied before the change, to compare with the later value.
  const { configurationVersion } = company.company;
  expect(numbers()[0]).toMatchObject({ label: 'Desk', number: '2001' });
  company.actions.changePerson({ person: 'ann', record: { extension: '2555' } });
  expect(numbers()[0]).toMatchObject({ label: 'Desk', number: '2555' });
  expect(configurationTokens.get('of a device')!.number).toBe('82555');
  expect(company.company.configurationVersion).toBeGreaterThan(configurationVersion);
});
