import { kivo } from '../../core/kivo.ts';
import { alt } from '../../core/tracing/usage-metrics.ts';
import { lateLooks } from '../../core/utils/late-looks.ts';
import { isSameAddress } from '../../core/text/names.ts';
import { NOTIFICATIONS } from '../../device/notices/index.ts';
import { entriesAtServer, unlessDone } from '../../server/lost-answers.ts';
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
  lookSoon,
  refreshCategories,
  refreshChannels,
  refreshSoon,
  updateChannel,
} from './lists.ts';
import {
  asMember,
  isOwnedBy,
  readMembers,
  type CategoryRecord,
  type ChannelRecord,
  type Member,
} from './record.ts';
import { LIST_LAG, model, tell, type CategoryNews } from './state.ts';

// Each change resolves once the service has made it, even if the list can't be fetched afterwards.

/** A channel by its id alone, as a new one may not be listed yet. */
export type ChannelRef = { binder: { id: string } };
type Addressed = { unique_id: string };

function unlessListed<Answer>(request: Promise<Answer>, isDone: () => boolean): Promise<Answer | true> {
  return unlessDone(request, () => lookSoon().then(isDone));
}

const ownChannels = entriesAtServer<{ id: string; name?: string; isOwn: boolean }>(
  () => model.channels?.map((each) => ({ ...each.binder, isOwn: isOwnedBy(each, model.me) })),
  async () => {
    await getMe();
    await lookSoon();
  },
  ({ name, isOwn }) => `${name} ${isOwn}`,
);

const lookLater = lateLooks(refreshChannels);

export async function createChannel(name: string): Promise<{ data: { channelId: string } }> {
  const made = await ownChannels.make({ id: '', name, isOwn: true }, async () => {
    const { data } = await DAVAVASERVICE.createChannel(name);
    await refreshSoon();
    if (!getChannelForID(data.channelId)) lookLater();
    return { id: data.channelId, name, isOwn: true };
  });
  kivo.logCheckpoint(alt.checkpoint.DavavaStreamCreated);
  return { data: { channelId: made.id } };
}

export async function renameChannel({ binder }: ChannelRef, name: string): Promise<void> {
  const isDone = () => getChannelForID(binder.id)?.binder.name === name;
  await unlessListed(DAVAVASERVICE.renameChannel(binder.id, name), isDone);
  void refreshSoon();
}

export async function uploadCoverPicture({ binder }: ChannelRef, dataUrl: string): Promise<void> {
  await DAVAVASERVICE.uploadCoverPicture(binder.id, dataUrl);
  await refreshChannels();
  tell({ type: CHANGE_MESSAGE });
}

export function uploadUserProfilePicture(dataUrl: string): Promise<unknown> {
  return DAVAVASERVICE.uploadUserProfilePicture(dataUrl);
}

export async function inviteContacts({ binder }: ChannelRef, contacts: readonly Addressed[]): Promise<void> {
  const users = contacts.map(({ unique_id }) => ({ user: { unique_id } }));
  const isInvited = ({ unique_id }: Addressed) =>
    getChannelForID(binder.id)?.binder.users?.some(({ user }) => isSameAddress(user.unique_id, unique_id)) ??
    false;
  await unlessListed(DAVAVASERVICE.inviteContacts(binder.id, users), () => contacts.every(isInvited));
  void refreshSoon();
}

export async function acceptInvite(channel: ChannelRecord): Promise<void> {
  NOTIFICATIONS.clearChannelInvite(channel);
  const isMember = () => getChannelForID(channel.binder.id)?.binder.status === CHANNEL_MEMBER;
  await unlessListed(DAVAVASERVICE.acceptInvite(channel.binder.id), isMember);
  // The list lags behind: the channel's row would offer the invitation again.
  model.accepted.set(channel.binder.id, performance.now() + LIST_LAG);
  updateChannel(asMember(getChannelForID(channel.binder.id) ?? channel));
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

async function changeCategories(
  request: Promise<unknown>,
  type: CategoryNews,
  isDone: (categories: readonly CategoryRecord[]) => boolean,
): Promise<void> {
  const look = () => refreshSoon(refreshCategories);
  await unlessDone(request.then(look), () =>
    look().then(() => Boolean(model.categories && isDone(model.categories))),
  );
  tell({ type });
}

export function createCategory(name: string): Promise<void> {
  return changeCategories(DAVAVASERVICE.createCategory(name), NEW_CATEGORY, (categories) =>
    categories.some((each) => each.name === name),
  );
}

export function renameCategory(name: string, { id }: CategoryRecord): Promise<void> {
  return changeCategories(DAVAVASERVICE.renameCategory(name, id), RENAME_CATEGORY, (categories) =>
    categories.some((each) => each.id === id && each.name === name),
  );
}

export function deleteCategory({ id }: CategoryRecord): Promise<void> {
  return changeCategories(DAVAVASERVICE.deleteCategory(id), DELETE_CATEGORY, (categories) =>
    categories.every((each) => each.id !== id),
  );
}

/** Deletes categories. Their channels go to the default one. */
export async function deleteCategories(categories: readonly CategoryRecord[]): Promise<void> {
  const channels = (await getChannelList()).filter(({ category }) =>
    categories.some(({ id }) => id === category),
  );
  const move = channels.length > 0 && assignChannelsToCategory(DEFAULT_CATEGORY, channels);
  await Promise.all([...categories.map(deleteCategory), move]);
}

export async function assignChannelsToCategory({ id }: CategoryRecord, channels: readonly ChannelRef[]) {
  const binders = channels.map(({ binder }) => ({ binder: { id: binder.id } }));
  const isDone = () => channels.every(({ binder }) => getChannelForID(binder.id)?.category === id);
  const answer = await unlessListed(DAVAVASERVICE.assignChannelsToCategory(id, binders), isDone);
  await refreshSoon();
  tell({ type: ASSIGN_CHANNEL_TO_CATEGORY });
  return answer;
}
