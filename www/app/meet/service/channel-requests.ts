import { LOG } from '../../core/log.ts';
import type { Member, ServiceUser } from '../channels/record.ts';
import { bridgePost, bridgePostDelete, offered } from './bridged.ts';
import { requestOnce } from './guard.ts';
import { loggedIn } from './login.ts';
import { path } from './path.ts';

// What can be asked of the service about channels, categories and the user. Who is in a channel is the client service
// server's business; the rest goes to the service itself.

export async function createChannel(name: string): Promise<{ data: { channelId: string } }> {
  return offered(bridgePost('channels', { name }, 'DavavaCreateChannel'));
}

export async function inviteContacts(id: string, users: readonly { user: { unique_id: string } }[]) {
  return offered(bridgePost(path`channels/${id}/users`, { users }, 'DavavaInviteContacts'));
}

export async function removeUserFromChannel(id: string, uniqueId: string) {
  return offered(bridgePostDelete(path`channels/${id}/users/${uniqueId}`, 'DavavaRemoveUser'));
}

export async function deleteChannel(id: string) {
  return offered(bridgePostDelete(path`channels/${id}`, 'DavavaDeleteChannel'));
}

/** The service may omit `data` when it is empty, as for a user without channels. */
async function read<Data>(from: string, counter: string): Promise<Partial<Data>> {
  return (await requestOnce<{ data?: Data | null }>('request', from, counter)).data ?? {};
}

export function getMe(): Promise<Partial<ServiceUser>> {
  return read('me', 'DavavaGetOwnInfo');
}

export async function getChannelList(): Promise<unknown> {
  await loggedIn();
  return getChannelListAPI();
}

export async function getChannelListAPI(): Promise<unknown> {
  try {
    return (await read<{ binders: unknown }>('me/binders?filter=all', 'DavavaGetOwnChannels')).binders;
  } catch (error) {
    LOG.e('davavaservice', `DAVAVACOMMS.request failed with reason: ${error}`);
    throw error;
  }
}

export async function getChannelDetails(id: string): Promise<{ name?: string; users?: Member[] }> {
  return read(path`${id}`, 'DavavaGetChannelInfo');
}

export async function acceptInvite(id: string) {
  return requestOnce('post', path`${id}/acceptinvite`, 'DavavaAcceptInvite', {});
}

export async function renameChannel(id: string, name: string) {
  return requestOnce('post', path`${id}`, 'DavavaRenameChannel', { name });
}

export async function removeMeFromChannel(id: string) {
  return requestOnce('post', path`${id}/removeme`, 'DavavaRemoveSelf', '');
}

export async function markChannelAsRead(id: string) {
  return requestOnce('post', path`${id}/markasread`, 'DavavaMarkAsRead', null);
}

export async function uploadCoverPicture(id: string, dataUrl: string) {
  return upload(path`${id}/coverupload`, dataUrl);
}

export function uploadUserProfilePicture(dataUrl: string) {
  return upload('me/picture', dataUrl);
}

function upload(to: string, dataUrl: string): Promise<unknown> {
  return requestOnce('uploadImage', to, 'DavavaUploadImage', dataUrl.replace(/^.*?\/.*?;base64,/, ''));
}

export async function getCategoryList(): Promise<unknown> {
  return (await read<{ categories: unknown }>('me/categories', 'DavavaGetCategories')).categories;
}

export function createCategory(name: string) {
  return requestOnce('post', 'me/categories', 'DavavaCreateCategories', { name });
}

export function renameCategory(name: string, id: number) {
  return requestOnce('post', 'me/categories/rename', 'DavavaRenameCategory', { name, id });
}

export async function deleteCategory(id: number) {
  return requestOnce('postDelete', path`me/categories/${id}`, 'DavavaDeleteCategory');
}

export async function assignChannelsToCategory(id: number, binders: readonly { binder: { id: string } }[]) {
  return requestOnce('post', path`me/categories/${id}`, 'DavavaCategoriseChannel', { binders });
}
