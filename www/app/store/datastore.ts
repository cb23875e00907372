import type { VoicemailEntry } from '../calls/voicemail/message.ts';
import type { Deferred } from '../core/deferred.ts';
import type { RoomId } from './chat-rows.ts';
import type { ServiceToken } from '../meet/service/token.ts';
import type { Owner } from '../server/settings/owner.ts';
import type { ContactFull, ContactLite, ContactRow } from './contacts/types.ts';
import type { ShortcutEntry } from '../shortcuts/entry.ts';

export type { VoicemailEntry };

/** Every store of the local database. A back end keeps each as a store or table of that name. */
export const storeNames = [
  'general_store',
  'corp_contacts',
  'device_contacts',
  'call_history',
  'voicemails',
  'group_members',
  'contact_status',
  'image_cache',
  'whiteList_members',
  'shortcuts',
  'channels',
  'categories',
  'davava_data',
  'psp_data',
  'wz_conversations',
  'chat_history',
  'chat_conversations',
] as const;

export type StoreName = (typeof storeNames)[number];

/** The stores that an installation of an earlier version hands over. */
export type MigratedStore = 'chat_conversations' | 'chat_history' | 'general_store';

/** The store reads only the declared fields; all others belong to the model that owns the rows. */
interface OpenRecord {
  [field: string]: unknown;
}

export type CallListType = 'INCOMING' | 'OUTGOING' | 'MISSED';

/** A call as the history keeps it. */
export interface CallEntry {
  id: string | number;
  type: CallListType;
  firstName?: string;
  lastName?: string;
  phoneNumber?: string;
  contactId?: string;
  device?: string;
  duration?: string;
  date?: number | string;
  /** In ms since 1970. */
  time?: number;
  sessionUuid?: string;
  unread?: boolean;
  companyName?: string;
}

/** A message of the chat that runs over the client service server. */
export interface ChatMessage extends OpenRecord {
  /** The store's own id: no two messages have the same. */
  _id: string | number;
  messageId?: string;
  /** The conversation's id; 0 for messages outside any conversation. */
  convId?: number;
  from?: string;
  roomId?: RoomId;
  _read?: boolean;
  /** A running number in the order in which messages are stored. */
  _seqno?: number;
  _deliveryStatus?: string;
  _messageType?: string;
}

export interface ChatConversation extends OpenRecord {
  /** Given by the store. */
  id?: number;
  /** The participants' logins. */
  participants: string[];
  corrId?: string | number | undefined;
  /** The server's rooms in which the conversation took place. */
  roomIds?: RoomId[];
  /** The highest of `roomIds`, 0 without any. */
  latestRoomId?: RoomId;
}

export interface ConversationSummary {
  numMessages: number;
  /** How many messages are unread, not counting notices that somebody joined or left. */
  numUnread: number;
  /** The participants of the last message. */
  participants?: string[];
  lastChatMessage?: ChatMessage;
  lastMessage?: ChatMessage;
  isGroupChat?: boolean;
}

/** `lastSaveTime` is in ms since 1970. An empty `dataUrl` marks a picture that could not be fetched. */
export interface CachedImage {
  dataUrl: string;
  lastSaveTime: number;
}

/** Somebody who asks to see the user's presence. */
export interface PresenceRequest {
  contactLogin: string;
  readFlag: 0 | 1;
  time: number;
}

/** `value.index` orders the list. */
export type { ShortcutEntry };

export interface ChannelEntry {
  category: string | number;
  binder: OpenRecord & { id: string; updated_time: number | string };
}

export interface ChannelCategory {
  id: number;
  name: string;
}

export interface KeyedRow<Value = any> {
  key: string;
  value: Value;
}

interface DavavaData {
  server?: OpenRecord;
  /** An access token. */
  token?: ServiceToken;
}

/**
 * The server's last answer to the softphone's registration claim; 1 means that the next claim is not to be asked
 * for.
 */
export interface PspData {
  claim?: number;
  bypassClaim?: 0 | 1;
}

/** Opening and emptying the database. */
export interface StoreLifecycle {
  /**
   * Opens the database, and empties it when asked to or when it holds another user's data. Settles after that.
   * Rejects with "FFPrivateWindow" when the browser offers no storage.
   */
  onStart(clean?: boolean): Promise<void>;
  /**
   * Settles with the start that is under way, or else with the next one. Wait for it before writing what must not
   * be lost.
   */
  getInitPromise(): Promise<void>;
  /** Whose data the database holds, also before the first start; undefined where no user's. */
  owner(): Promise<Owner | undefined>;
  dbConnectionStatus(): boolean;
  /** Empties one store, or all of them. The object store never rejects; SQL does when it fails. */
  clean(store?: StoreName): Promise<void>;
  /**
   * Takes the rows of an earlier version's store, as JSON text; `dbMigrationDeferred` tells the outcome. SQL
   * lacks it.
   */
  onMigrationData?(rows: string, store: StoreName): void;
  readonly dbMigrationDeferred?: Record<MigratedStore, Deferred>;
}

/** Values under two numbers, an id and an additional one. `STORAGE` gives them names. */
export interface ValueStore {
  /** A value, or the empty text when there is none. SQL gives a structure as JSON text, and a boolean as 1 or 0. */
  getValue(id: number, additionalId?: number): Promise<any>;
  /** A structure, or null when there is none. SQL rejects a text that is no JSON. */
  getJSONValue(id: number, additionalId?: number): Promise<any>;
  /** `parse` matters only to back ends that keep structures as text. */
  getAllValues(id: number, parse?: boolean, asRecord?: false): Promise<any[]>;
  getAllValues(id: number, parse: boolean, asRecord: true): Promise<Record<number, any>>;
  setValue(id: number, additionalId: number, value: unknown): Promise<void>;
  /**
   * Stores each value under its own additional id. Rows under other additional ids stay: clear the id first where
   * the list can have become shorter.
   */
  setValueArray(id: number, values: readonly unknown[] | Record<number, unknown>): Promise<void>;
  /** Replaces all rows of the id in one step: at any moment either all the old rows are there or all the new ones. */
  replaceValueArray(id: number, values: readonly unknown[] | Record<number, unknown>): Promise<void>;
  removeValue(id: number, additionalId?: number): Promise<void>;
  removeAllValues(id: number): Promise<void>;
}

export interface ChatStore {
  /**
   * Stores a message and completes it (`_read`, `_deliveryStatus`). Rejects if it is stored already; SQL only
   * looks in the same conversation.
   */
  addChatMessage(message: ChatMessage, participants: string[]): Promise<void>;
  /** A conversation's messages, in the order in which they were stored. */
  getChatMessages(convId: number): Promise<ChatMessage[]>;
  /** The message with this `_id`. */
  getChatMessage(id: string | number): Promise<ChatMessage | null>;
  /** Stores a conversation and gives it its id. */
  addChatConversation(conversation: ChatConversation): Promise<ChatConversation>;
  getChatConversation(id: number): Promise<ChatConversation | null>;
  updateChatConversation(conversation: ChatConversation): Promise<void>;
  getAllChatConversations(): Promise<ChatConversation[]>;
  getConversationsSummary(): Promise<Record<number, ConversationSummary>>;
  removeConversation(convId: number, withRecord?: boolean): Promise<void>;
  clearChatHistory(): Promise<void>;
  /** Gives the messages that were unread. If one isn't stored, the object store rejects and SQL passes it over. */
  markChatsAsRead(messages: readonly ChatMessage[]): Promise<ChatMessage[]>;
  /**
   * Takes the whole message, as `deleteChatMessage` does: SQL finds it by `messageId` and sender, and stores all
   * of it. If it isn't stored, only the object store rejects.
   */
  updateChatMessageStatus(message: ChatMessage): Promise<void>;
  deleteChatMessage(message: ChatMessage): Promise<void>;
}

/** Hands out all stored contacts: `onFull` gets those without an up-to-date lite record, which has to be made again. */
export type LoadContacts = (
  onFull: (contact: ContactFull) => void,
  onLite?: (contact: ContactLite) => void,
) => Promise<void>;

export interface ContactStore {
  loadContacts: LoadContacts;
  /** Without a stored contact of that id, the object store doesn't call back and SQL calls back with nothing. */
  loadContact(id: string, onFull: (contact?: ContactFull) => void): Promise<void>;
  clearContacts(keep?: boolean): Promise<void>;
  deleteContacts(ids: readonly string[]): Promise<void>;
  /** `lite` holds the lite records of `full`, in the same order. */
  updateContacts(full: readonly ContactFull[], lite?: readonly ContactLite[]): Promise<void>;
  updateContacts(rows: readonly ContactRow[], lite: undefined, areRows: true): Promise<void>;
  /** Leaves out the records of contacts that are not stored. */
  updateLiteContacts(lite: readonly ContactLite[]): Promise<void>;

  /** With `onLite`, SQL passes over contacts without a lite record. */
  loadDeviceContacts: LoadContacts;
  loadDeviceContact(id: string, onFull: (contact?: ContactFull) => void): Promise<void>;
  clearDeviceContacts(): Promise<void>;
  deleteDeviceContacts(ids: readonly string[]): Promise<void>;
  updateDeviceContacts(full: readonly ContactFull[], lite?: readonly ContactLite[]): Promise<void>;
}

/** What the other models keep. A `populate` replaces all rows, except where it says otherwise. */
export interface ListStore {
  /** Replaces the list of that type. */
  populateCallHistory(type: CallListType, calls: readonly CallEntry[]): Promise<void>;
  /** SQL leaves out lists without calls. */
  getAllCallHistory(): Promise<Partial<Record<CallListType, CallEntry[]>>>;
  clearCallHistory(): Promise<void>;

  /** The newest first. */
  getVoiceMails(): Promise<VoicemailEntry[]>;
  populateVoiceMails(entries: readonly VoicemailEntry[]): Promise<void>;
  removeFromVoiceMails(recordingId: string): Promise<void>;
  clearVoiceMails(): Promise<void>;
  updateVMMessage(recordingId: string, entry: VoicemailEntry): Promise<void>;

  /** The ids of a group's contacts. */
  getGroupMembers(groupId: number): Promise<string[]>;
  /** Replaces the members of that group. */
  populateGroupMembers(groupId: number, members: readonly string[]): Promise<void>;
  deleteGroupMembers(groupId: number): Promise<void>;
  clearAllGroupMembers(): Promise<void>;

  getCachedImage(hash: string): Promise<CachedImage | null>;
  setCachedImage(hash: string, dataUrl: string): Promise<void>;
  deleteCachedImage(hash: string): Promise<void>;
  clearCachedImages(): Promise<void>;
  /** Keeps only the pictures under the given hashes, and none at all when there are more than 1000. */
  initCachedImages(keep?: ReadonlySet<string>): Promise<void>;

  populateShortcuts(entries: readonly ShortcutEntry[]): Promise<void>;
  /** SQL keeps only the fields `key` and `value`. */
  getShortcuts(): Promise<ShortcutEntry[]>;
  clearShortcuts(): Promise<void>;

  populateChannels(channels: readonly ChannelEntry[]): Promise<void>;
  /** All channels, the latest changed first. */
  getChannels(): Promise<ChannelEntry[]>;
  clearChannels(): Promise<void>;
  populateCategories(categories: readonly ChannelCategory[]): Promise<void>;
  getCategories(): Promise<ChannelCategory[]>;
  clearCategories(): Promise<void>;

  replacePspClaim(result: number): Promise<void>;
  replacePspBypassClaim(bypass: 0 | 1): Promise<void>;
  getPspData(): Promise<PspData>;
  populatePspData(data: PspData): Promise<void>;
  clearPspData(): Promise<void>;

  getWhiteListRequests(): Promise<PresenceRequest[]>;
  /** Adds the requests. A request replaces an earlier one of the same login. */
  populateWhiteListRequests(requests: readonly PresenceRequest[]): Promise<void>;
  /** Answers whether the request was unread. */
  markWhiteListRequestAsRead(login: string): Promise<boolean>;
  clearWhiteListRequests(): Promise<void>;
}

/** Data that contains access tokens. They are sealed in the database and come out readable. */
export interface TokenStore {
  replaceDavavaServer(server: OpenRecord): Promise<void>;
  replaceDavavaToken(token: unknown): Promise<void>;
  getDavavaData(): Promise<DavavaData>;
  populateDavavaData(data: DavavaData): Promise<void>;
  clearDavavaData(): Promise<void>;

  /** The cloud chat's conversations by their ids; its access token stands under "token". */
  getWZChatData(): Promise<Record<string, any>>;
  /** When the conversation isn't stored: null, and from SQL an empty record. */
  getWZChatDataByConvId(conversationId: string): Promise<Partial<KeyedRow> | null>;
  addWZChatToken(token: unknown): Promise<void>;
  addWZChatData(conversation: OpenRecord & { conversationId: string }): Promise<void>;
  /** Changes a stored conversation. If there is none, the object store adds it and SQL does nothing. */
  updateWZChatData(conversationId: string, conversation: OpenRecord): Promise<void>;
  deleteWZChatData(conversationId: string): Promise<void>;
  deleteAllWZChatData(): Promise<void>;
}

/**
 * The local database. A write has been committed when its promise resolves; it rejects, and leaves nothing
 * behind, when any part of it fails or the database is not open. Reads give copies.
 */
export interface DataStore
  extends StoreLifecycle, ValueStore, ChatStore, ContactStore, ListStore, TokenStore {}

/** The back end that runs. The app's start chooses it, before anything asks for it. */
export let DATASTORE: DataStore;

export function useDatastore(backEnd: DataStore): void {
  DATASTORE = backEnd;
}
