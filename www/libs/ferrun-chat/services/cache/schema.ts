import { openDB, type DBSchema, type IDBPDatabase, type IDBPTransaction } from 'idb';
import { isLocal, type Message } from '../../records/message.ts';
import type { Avatars } from '../principal.ts';

export const databaseName = 'WZComponentChatDatabase';
const version = 4;

export interface ChatDbConversation {
  accountId: string;
  conversationId: string;
  /** When the conversation was last written in full. The oldest one is removed first. */
  indexDbLoadedOn: string;
  lastReadMessageDate?: string | undefined;
}

/** The fields that a row takes over from its message unchanged. */
const kept = [
  'accountId',
  'messageId',
  'conversationId',
  'body',
  'contentType',
  'createdBy',
  'modifiedBy',
  'fallbackText',
  'tag',
] as const;
type Kept = Pick<Message, (typeof kept)[number]>;

export interface ChatDbMessage extends Kept {
  createdOn: string | null;
  /** For an unsent message, when it was last tried. */
  modifiedOn: string | null;
  smsMessage?: boolean | undefined;
  attachmentName?: string;
  attachmentSize?: string;
  /** Only the outbox's rows have one. */
  state?: 'failed' | 'pending';
  /** The bytes of a file that is still to be uploaded. */
  file?: Blob | ArrayBuffer | undefined;
}

export interface ChatDbUser {
  accountId: string;
  principalId: string;
  indexDbLoadedOn: string;
  displayName: string;
  email?: string | undefined;
  avatars?: Avatars | undefined;
  /** A text, as an index takes no booleans. At most one row says "true". */
  isLoggedIn?: 'true' | 'false';
}

interface ChatDbParticipant {
  accountId: string;
  conversationId: string;
  principalId: string;
  lastReadMessageDate?: string | undefined;
  participantType?: string | undefined;
}

interface Schema extends DBSchema {
  conversations: { key: string[]; value: ChatDbConversation };
  messages: { key: string[]; value: ChatDbMessage; indexes: { conversationId: string; state: string } };
  users: { key: string[]; value: ChatDbUser; indexes: { isLoggedIn: string } };
  participants: { key: string[]; value: ChatDbParticipant };
}

const tables = {
  conversations: { keyPath: ['accountId', 'conversationId'], indexes: ['indexDbLoadedOn'] },
  messages: {
    keyPath: ['accountId', 'messageId'],
    indexes: ['conversationId', 'contentType', 'createdOn', 'createdBy', 'modifiedOn', 'modifiedBy', 'state'],
  },
  users: {
    keyPath: ['accountId', 'principalId'],
    indexes: ['indexDbLoadedOn', 'displayName', 'email', 'isLoggedIn'],
  },
  participants: { keyPath: ['accountId', 'conversationId', 'principalId'], indexes: [] },
};

export const tableNames = Object.keys(tables) as (keyof typeof tables)[];

export type ChatDatabase = IDBPDatabase<Schema>;
export type Transaction = IDBPTransaction<Schema, typeof tableNames, 'readwrite'>;

/** A database of a higher version is opened as it is: it may hold the only copy of unsent messages. */
export async function openDatabase(onUnwanted: () => void, onLost = onUnwanted): Promise<ChatDatabase> {
  const events = { upgrade, blocking: onUnwanted, terminated: onLost };
  const database = await openDB(databaseName, version, events).catch((error: Error) => {
    if (error.name !== 'VersionError') throw error;
    return openDB(databaseName, undefined, events);
  });
  if (tableNames.every((name) => database.objectStoreNames.contains(name)))
    return database as unknown as ChatDatabase;
  database.close();
  throw new Error('The database has other tables');
}

function upgrade(database: IDBPDatabase): void {
  for (const [name, { keyPath, indexes }] of Object.entries(tables)) {
    if (database.objectStoreNames.contains(name)) continue;
    const table = database.createObjectStore(name, { keyPath });
    for (const index of indexes) table.createIndex(index, index);
  }
}

/** All keys that begin with these parts: a list sorts behind every text. */
export const keysBelow = (...start: string[]) => IDBKeyRange.bound(start, [...start, []]);

export const isUnsent = (row: ChatDbMessage): boolean => Boolean(row.state) && isLocal(row);

export function convertMessageToDb(message: Message): ChatDbMessage {
  const { wzCompChat_dbAttachmentName: attachmentName, wzCompChat_dbAttachmentSize: attachmentSize } =
    message;
  const state = message.wzCompChat_state;
  return {
    // A field that is missing now is written too, so that it replaces the old row's.
    ...(Object.fromEntries(kept.map((name) => [name, message[name]])) as Kept),
    createdOn: message.createdOn || null,
    modifiedOn: message.modifiedOn || null,
    smsMessage: message.wzCompChat_smsMessage,
    ...(attachmentName && { attachmentName }),
    ...(attachmentSize && { attachmentSize }),
    ...((state === 'failed' || state === 'pending') && { state }),
  };
}

export function convertDbToMessage({
  smsMessage,
  attachmentName,
  attachmentSize,
  state,
  file,
  ...row
}: ChatDbMessage): Message {
  return {
    ...row,
    body: row.body ?? '',
    contentType: row.contentType ?? '',
    createdOn: row.createdOn ?? '',
    modifiedOn: row.modifiedOn ?? '',
    _links: {},
    wzCompChat_smsMessage: smsMessage,
    wzCompChat_dbAttachmentName: attachmentName,
    wzCompChat_dbAttachmentSize: attachmentSize,
    wzCompChat_state: state,
    ...(file && { wzCompChat_file: file instanceof Blob ? file : new Blob([file]) }),
  };
}
