import { expect, onTestFinished, test, vi } from 'vitest';
import { en } from '../../../lang/en.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { pause } from '../../core/utils/waiting.ts';
import { CommsFailTimeout, ErrorResponseError } from '../../server/errors.ts';
import { CONTACTS } from '../../store/contacts/index.ts';
import type { ContactLite } from '../../store/contacts/types.ts';
import { GROUPS } from '../../store/groups/index.ts';
import { STORAGE } from '../../store/storage.ts';
import { makePerson } from '../person/people.fixture.ts';
import { showToast } from '../../widgets/dialogs/ok-dialogs.ts';
import { addMembers } from './group-actions.ts';
import { GroupContent } from './group-content.ts';

const personOf = (id: string) =>
  makePerson(id, id, { _searchList: [[`${id}@uc.test`, true, 'email']] }) as ContactLite;

/** Whether the user is told of a failure, which they then close. */
function hearsOfFailure(): boolean {
  const { currentToasts } = showToast();
  const notices = [...currentToasts.values()].filter(({ message }) => message === en.S.UnexpectedError);
  for (const { dialog } of notices) dialog.cancelButton?.onClick();
  return notices.length > 0;
}

test.each<[what: string, answer: () => Promise<string[]>, reached: string | undefined, isKnown?: boolean]>([
  ['whom the server names', async () => ['eve'], 'bob@uc.test,eve@uc.test'],
  ['who is new, from a slow server', () => pause(2500).then(() => ['eve']), 'bob@uc.test,eve@uc.test', true],
  ['who has left', () => ErrorResponseError.Reject({}), 'bob@uc.test'],
  ['of whom the server says nothing', () => CommsFailTimeout.Reject(), undefined],
  ['whom a complete directory lacks, too', () => CommsFailTimeout.Reject(), 'bob@uc.test', true],
])('actions for a group wait once for members %s', async (who, answer, reached, isKnown = false) => {
  Object.assign(Locale, en);
  const sent = vi.fn();
  Object.assign(kivo, { app: { pages: {} }, sendEmail: sent });
  const known = new Set(['bob']);
  const stranger = `eve of ${who}`;
  GROUPS.getGroupMembers = () => ['bob', stranger];
  STORAGE.getContactsTimestamp = async () => (isKnown ? 't1' : '');
  const retrieveContacts = vi.fn(async () => void ((await answer()).length && known.add(stranger)));
  Object.assign(CONTACTS, {
    getContactById: (id: string) => (known.has(id) ? personOf(id.slice(0, 3)) : null),
    retrieveContacts,
  });
  const group = new GroupContent({ id: 7, name: 'Team' });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const isSent = group.sendEmail();
  await vi.advanceTimersByTimeAsync(2500);
  await isSent;
  expect(sent.mock.calls[0]?.[0]).toBe(reached);
  await group.sendEmail();
  expect(retrieveContacts).toHaveBeenCalledTimes(reached ? 1 : 2);
  expect(hearsOfFailure()).toBe(reached === undefined);
});

test('somebody who is no colleague doesn’t keep the others out of a group', async () => {
  let refuses = false;
  const members: string[] = [];
  GROUPS.editGroupMembers = async (_group, ids) => {
    if (refuses && ids.some((id) => id !== 'bob')) return ErrorResponseError.Throw({});
    members.push(...ids);
  };
  const people = [makePerson('bob'), makePerson('Personal_1', 'Mum', { _isPersonal: true })];
  await addMembers({ id: 7 }, people);
  refuses = true;
  await addMembers({ id: 7 }, people);
  expect(members).toEqual(['bob', 'Personal_1', 'bob']);
  GROUPS.fetchGroupMembers = async () => {};
  GROUPS.getMemberListSync = () => members.slice(0, 1);
  await addMembers({ id: 7 }, people.slice(1));
  expect(hearsOfFailure()).toBe(true);
});
