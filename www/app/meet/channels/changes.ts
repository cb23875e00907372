import { kivo } from '../../core/kivo.ts';
import { nullFunc } from '../../core/namespace.ts';
import { alt } from '../../core/tracing/usage-metrics.ts';
import { NOTIFICATIONS } from '../../device/notices/index.ts';
import { DAVAVASERVICE } from '../service/index.ts';
import {
  ASSIGN_CHANNEL_TO_CATEGORY,
  CHANGE_MESSAGE,
  CHANNEL_MEMBER,
  DEFAULT_CATEGORY,
  DELETE_CATEGORY,
  NEW_CATEGORY,
  RENAME_CATEGORY,
} from './constants.ts';
import {
  getChannelForID,
  getChannelList,
  getMe,
  refreshCategories,
  refreshChannels,
  refreshSoon,
  updateChannel,
} from './lists.ts';
import {
  isOwnedBy,
  readMembers,
  withBinder,
  type CategoryRecord,
  type ChannelRecord,
  type Member,
} from './record.ts';
import { model, tell, type CategoryNews } from './state.ts';

// A change that the service has made resolves, also when the list can't be read afterwards.

/** A channel by its id alone, as a new one may not be listed yet. */
export type ChannelRef = { binder: { id: string } };
type Addressed = { unique_id: string };

/** Of a change that fails, only the answer may be lost: the list tells what has become of it. */
function checked<Answer>(request: Promise<Answer>): Promise<Answer> {
  request.catch(() => refreshSoon());
  return request;
}

/** Where only the answer was lost, the list soon has the channel. Without a line, a second try may make another. */
export async function createChannel(name: string): Promise<{ data: { channelId: string } }> {
  const before = model.channels;
  const request = DAVAVASERVICE.createChannel(name);
  await request.catch(nullFunc);
  await refreshSoon();
  const answer = await request.catch(async (failure: unknown) => {
    const me = await getMe().catch(() => undefined);
    const isMade = ({ binder }: ChannelRecord) =>
      binder.name === name && before?.every((each) => each.binder.id !== binder.id);
    const made = model.channels?.find((each) => isMade(each) && isOwnedBy(each, me));
    if (!made) throw failure;
    return { data: { channelId: made.binder.id } };
  });
  kivo.logCheckpoint(alt.checkpoint.DavavaStreamCreated);
  return answer;
}

export async function renameChannel({ binder }: ChannelRef, name: string): Promise<void> {
  await checked(DAVAVASERVICE.renameChannel(binder.id, name));
  void refreshSoon();
}

export async function uploadCoverPicture({ binder }: ChannelRef, dataUrl: string): Promise<void> {
  await checked(DAVAVASERVICE.uploadCoverPicture(binder.id, dataUrl));
  await refreshChannels();
  tell({ type: CHANGE_MESSAGE });
}

export function uploadUserProfilePicture(dataUrl: string): Promise<unknown> {
  return DAVAVASERVICE.uploadUserProfilePicture(dataUrl);
}

export async function inviteContacts({ binder }: ChannelRef, contacts: readonly Addressed[]): Promise<void> {
  const users = contacts.map(({ unique_id }) => ({ user: { unique_id } }));
  await checked(DAVAVASERVICE.inviteContacts(binder.id, users));
  void refreshSoon();
}

export async function acceptInvite(channel: ChannelRecord): Promise<void> {
  NOTIFICATIONS.clearChannelInvite(channel);
  await checked(DAVAVASERVICE.acceptInvite(channel.binder.id));
  // Or its row would offer to accept once more, until the list has caught up.
  updateChannel(withBinder(getChannelForID(channel.binder.id) ?? channel, { status: CHANNEL_MEMBER }));
  void refreshSoon();
}

export async function removeUsersFromChannel(
  { binder }: ChannelRef,
  users: readonly Addressed[],
): Promise<void> {
  const requests = users.map(({ unique_id }) => DAVAVASERVICE.removeUserFromChannel(binder.id, unique_id));
  await Promise.allSettled(requests);
  void refreshSoon();
  await Promise.all(requests);
}

export async function getUsersForChannel(channel: ChannelRecord): Promise<Member[]> {
  const details = await DAVAVASERVICE.getChannelDetails(channel.binder.id);
  channel._binderDetails = details;
  return readMembers(details?.users);
}

async function changeCategories(request: Promise<unknown>, type: CategoryNews): Promise<void> {
  try {
    await request;
  } finally {
    await refreshSoon(refreshCategories);
  }
  tell({ type });
}

export function createCategory(name: string): Promise<void> {
  return changeCategories(DAVAVASERVICE.createCategory(name), NEW_CATEGORY);
}

export function renameCategory(name: string, { id }: CategoryRecord): Promise<void> {
  return changeCategories(DAVAVASERVICE.renameCategory(name, id), RENAME_CATEGORY);
}

export function deleteCategory({ id }: CategoryRecord): Promise<void> {
  return changeCategories(DAVAVASERVICE.deleteCategory(id), DELETE_CATEGORY);
}

/** Their channels go to the default category. */
export async function deleteCategories(categories: readonly CategoryRecord[]): Promise<void> {
  const channels = (await getChannelList()).filter(({ category }) =>
    categories.some(({ id }) => id === category),
  );
  const move = channels.length > 0 && assignChannelsToCategory(DEFAULT_CATEGORY, channels);
  await Promise.all([...categories.map(deleteCategory), move]);
}

export async function assignChannelsToCategory({ id }: CategoryRecord, channels: readonly ChannelRef[]) {
  const binders = channels.map(({ binder }) => ({ binder: { id: binder.id } }));
  const answer = await checked(DAVAVASERVICE.assignChannelsToCategory(id, binders));
  await refreshSoon();
  tell({ type: ASSIGN_CHANNEL_TO_CATEGORY });
  return answer;
}
