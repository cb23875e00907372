import { deleteChatDatabase } from '../store/owner.ts';
import { getMobileTransport } from './push/subscriptions.ts';
import { isSubscribedToPush, subscribeToPush, unsubscribeFromPush } from './push/cloud-push.ts';
import type { Token } from '../../libs/ferrun-sdk.bundle/runtime/authentication.ts';
import { startChat } from '../chat/open-chat.ts';
import { Locale } from '../core/locale.ts';
import { LOG } from '../core/log.ts';
import { authentication } from '../deploy/cloud-sign-in/authentication.ts';
import { user } from '../server/user/state.ts';
import { CONTACTS } from '../store/contacts/index.ts';
import { leaveForms } from '../widgets/dialogs/half-filled.ts';
import { showToast } from '../widgets/dialogs/ok-dialogs.ts';
import { setChatComponentSubRefreshRequired } from './channel/notification-service.ts';
import { constants, TAG } from './constants.ts';
import { deleteConversation, renameStream } from './conversations/changing.ts';
import { createWebSocketSubscriptions } from './conversations/events.ts';
import * as lists from './conversations/list-fetch.ts';
import * as members from './conversations/members.ts';
import { downloadAttachment, sendServiceMessage } from './conversations/messages.ts';
import * as opening from './conversations/find-or-create.ts';
import { isStreamByConvId } from './conversations/records.ts';
import { FerrunStreamQuery } from './conversations/stream-query.ts';
import * as tables from './conversations/tables.ts';
import { hideConversation, hideConversations, unHideConversation } from './conversations/visibility.ts';
import { generateBackoffRandValues } from './failures.ts';
import * as profile from './profile.ts';
import { cloudSdk, create_xapp_header, hasSdk } from './sdk.ts';
import { authenticate, getAuthToken, getMe } from './session/authenticate.ts';
import { dravixStore } from './session/dravix-store.ts';
import { start } from './session/start.ts';
import { setFerrunEnabled } from './session/switch.ts';
import { getFerrunToken, renewOrGetToken } from './session/token.ts';
import { broadcast, cloud, getIsEnabled, isOffline } from './state.ts';
import { attemptSynchonization, getUser, getUserByEmail, getUserById, getUsers } from './users.ts';

/** The cloud platform: the user's session there, and their conversations and streams. */
export const Ferrun = {
  ...constants,

  // The switch and the start.
  setFerrunEnabled,
  getIsEnabled,
  getFerrunServerMode: (): unknown => user.account.ferrunServerMode,
  start,
  isSyncDone: (): boolean => cloud.syncDone && (cloud.servicesGate.settled || cloud.startedOffline),
  is_clientoffline: isOffline,
  broadcast,
  /** Ends the device's subscriptions. */
  shutDown: async (): Promise<void> => cloud.notificationService?.unsubscribeDevice(),

  // The session.
  getFerrunSDK: () => (hasSdk() ? cloudSdk() : undefined),
  create_xapp_header,
  dravixStore,
  getFerrunToken,
  renewOrGetToken,
  authenticate,
  getAuthToken,
  getAuthService: authentication,
  getExistingAuthToken: (): Token | undefined => cloud.authToken,
  setAuthToken: (token: Token): void => void (cloud.authToken = token),
  getMe,
  getUserObject: (): { userId?: string; principalId?: string; accountId?: string } => cloud.userClaims ?? {},

  // People.
  getUser,
  getUsers,
  getUserById,
  getUserByEmail,
  attemptSynchonization,
  ...profile,

  // Conversations and streams.
  ...lists,
  ...opening,
  ...members,
  getConversation: tables.getConversation,
  getClientCacheConversation: tables.getClientCacheConversation,
  getUnreadCount: tables.getUnreadCount,
  getConvId: async () => (isOffline() ? undefined : tables.everything().map(({ id }) => id)),
  getConvRawObjs: () => Object.fromEntries(tables.conversations),
  isStream: (id: string): boolean => tables.streams.has(id),
  isStreamByConvId,
  FerrunStreamQuery,
  startChatFromBackground,
  renameStream,
  hideConversation,
  hideConversations,
  unHideConversation,
  deleteConversation,
  deleteAllChats: () => Promise.all([...tables.conversations.keys()].map(deleteConversation)),
  deleteAllStreams: () => Promise.all([...tables.streams.keys()].map(deleteConversation)),
  sendServiceMessage,
  downloadAttachment,

  /** Streams are always muted and conversations never: the user can't choose. */
  isConversationMuted: (id?: string, isStream = tables.streams.has(id ?? '')): boolean =>
    Boolean(id) && isStream,
  setConversationMute: async (): Promise<void> => {},
  loadConversationSettings(): void {},

  // Their pages, and the chat library's element on them.
  addActiveConversation: (id: string): void => void cloud.activeConversations.push(id),
  removeActiveConversation(id: string): void {
    const place = cloud.activeConversations.indexOf(id);
    if (place >= 0) cloud.activeConversations.splice(place, 1);
  },
  getIsActive: (id: unknown): boolean => cloud.activeConversations.at(-1) === id,
  getChatComponentSubRefreshRequired: (): boolean => cloud.chatElement.needsSubRefresh,
  setChatComponentSubRefreshRequired,
  getChatComponentHasInitialised: (): boolean => cloud.chatElement.hasInitialised,
  setChatComponentHasInitialised: (): void => void (cloud.chatElement.hasInitialised = true),
  deleteComponentCacheDB(): void {
    LOG.i(TAG, 'deleteComponentCacheDB()');
    deleteChatDatabase();
  },

  // The channel of changes.
  createWebSocketSubscriptions,
  refreshExpiredWebSocketSubscriptions: () =>
    cloud.notificationService?.refreshExpiredWebSocketSubscriptions(),
  isSubscribedToPush,
  subscribeToPush,
  unsubscribeFromPush,
  generateBackoffRandValues,
  getMobileTransport,
  /** Keeps the time of the lock: an outage that is noticed afterwards is counted from there. */
  setDeviceLocked(isLocked: boolean): void {
    cloud.isDeviceLocked = isLocked;
    if (isLocked) cloud.timeLocked = Date.now();
  },
  getDeviceLocked: (): boolean => cloud.isDeviceLocked,
  getDeviceLockedTime: () => ({ timeLocked: cloud.timeLocked, timeUnlocked: '' }),
};

/** Another program asks for a chat with whoever has this address. */
function startChatFromBackground(email: string): void {
  const contact = CONTACTS.getContactByPrimaryEmail(email);
  const open = () => void startChat([contact!], { showHistory: true, ferrun: true, showMainPage: true });
  if (contact) leaveForms(open);
  else showToast(Locale.S.imNoContactFound, Locale.S.ErrorStartingChat);
}
