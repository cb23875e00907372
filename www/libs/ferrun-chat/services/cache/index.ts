import type { Message, Participant } from '../../records/message.ts';
import { log } from '../log.ts';
import * as conversations from './conversations.ts';
import * as messages from './messages.ts';
import * as people from './people.ts';
import {
  isUnsent,
  keysBelow,
  openDatabase,
  tableNames,
  type ChatDatabase,
  type ChatDbMessage,
  type Transaction,
} from './schema.ts';

/**
 * The offline cache: the newest messages of recent conversations, their people, and what isn't sent yet. While it is
 * off, every question is answered with nothing.
 */
export class ChatCache {
  indexDbEnabled = false;
  /** Whether the cache couldn't be opened. It then stays off for the life of the page. */
  indexDbError = false;
  conversationLimit = 40;
  /** The conversation that the user opened last. Those that are fetched in the background never push it out. */
  openedLast?: string;
  /** The conversations that are in step with the service. */
  readonly synced = new Set<string>();
  #opening?: Promise<ChatDatabase | undefined>;
  #usersFetched = false;

  /** Opens the database, also after a phone has closed it in the background. */
  async openDb(): Promise<ChatDatabase | undefined> {
    if (!this.indexDbEnabled) return undefined;
    // At a logout the host deletes it, which an open connection would block.
    const leave = () => {
      this.indexDbEnabled = false;
      void this.close();
    };
    return (this.#opening ??= openDatabase(leave, () => void this.close()).catch((error: unknown) => {
      this.indexDbEnabled = false;
      this.indexDbError = true;
      log.error('chat-database.service.ctr() Failed to open chatDb', error);
      return undefined;
    }));
  }

  async close(): Promise<void> {
    const opening = this.#opening;
    this.#opening = undefined;
    this.synced.clear();
    (await opening)?.close();
  }

  /**
   * Runs the work in one transaction, which a failure rolls back. The work may only await the store: anything else ends
   * the transaction.
   */
  async #run<T>(work: (tx: Transaction) => Promise<T>): Promise<T | undefined> {
    const database = await this.openDb();
    if (!database || !this.indexDbEnabled) return undefined;
    const tx = database.transaction(tableNames, 'readwrite');
    const working = (async () => work(tx))();
    const [result] = await Promise.all([working, tx.done]).catch((error: unknown) => {
      if (!tx.error) tx.abort();
      throw error;
    });
    return result;
  }

  getConversationFromDb(conversationId: string, accountId: string) {
    return this.#run((tx) => conversations.find(tx, conversationId, accountId));
  }

  /** Marks a conversation as just loaded, so that others are removed before it. False when it isn't cached. */
  async renewConversation(conversationId: string, accountId: string): Promise<boolean> {
    const row = await this.#run(async (tx) => {
      const known = await conversations.find(tx, conversationId, accountId);
      const indexDbLoadedOn = new Date().toISOString();
      return known && tx.objectStore('conversations').put({ ...known, indexDbLoadedOn });
    });
    return Boolean(row);
  }

  /** Writes a conversation in full. Without a last-read date it keeps the one that it has. */
  async addConversationToDb(
    conversationId: string,
    accountId: string,
    list: readonly Message[],
    lastRead?: string,
  ) {
    if (list[0] && list[0].conversationId !== conversationId) return;
    const evicted = await this.#run(async (tx) => {
      const known = await conversations.find(tx, conversationId, accountId);
      const lastReadMessageDate = lastRead ?? known?.lastReadMessageDate;
      const row = {
        conversationId,
        accountId,
        indexDbLoadedOn: new Date().toISOString(),
        lastReadMessageDate,
      };
      await messages.replace(tx, conversationId, accountId, list);
      return conversations.put(tx, row, this.conversationLimit, this.openedLast);
    });
    if (evicted) this.synced.add(conversationId);
    for (const id of evicted ?? []) this.synced.delete(id);
  }

  async resyncConversation(
    conversationId: string,
    accountId: string,
    list: readonly Message[],
  ): Promise<void> {
    if (!this.indexDbEnabled || this.synced.has(conversationId)) return;
    await this.#run((tx) => messages.replace(tx, conversationId, accountId, list));
    this.synced.add(conversationId);
    log.info('chat-database.service.resyncConversation() Resync completed', conversationId);
  }

  updateConversationLastReadMessageDate(
    accountId: string,
    conversationId: string,
    lastReadMessageDate: string,
  ) {
    return this.#run(async (tx) => {
      const row = await conversations.find(tx, conversationId, accountId);
      if (row) await tx.objectStore('conversations').put({ ...row, lastReadMessageDate });
    });
  }

  /** The cached messages that the service has, newest first. */
  async getMessages(conversationId: string, accountId: string) {
    const rows = await this.#run((tx) => messages.rowsOf(tx, conversationId, accountId));
    return rows?.filter((row) => !isUnsent(row)).reverse();
  }

  /** Stores a message, and removes the unsent row that it confirms. False when its conversation isn't cached. */
  addMessageIfConversationExists(given: Message, localId?: string) {
    const message = { ...given };
    return this.#run(async (tx) => {
      if (localId) await tx.objectStore('messages').delete([message.accountId, localId]);
      await messages.confirm(tx, [message]);
      const isCached = Boolean(await conversations.find(tx, message.conversationId, message.accountId));
      if (isCached) await messages.add(tx, message);
      return isCached;
    });
  }

  deleteMessage(accountId: string, messageId: string) {
    return this.#run((tx) => tx.objectStore('messages').delete([accountId, messageId]));
  }

  updateAttachmentMessage(
    messageId: string,
    accountId: string,
    attachmentName: string,
    attachmentSize: string,
  ) {
    return this.#run(async (tx) => {
      const row = await tx.objectStore('messages').get([accountId, messageId]);
      if (row) await tx.objectStore('messages').put({ ...row, attachmentName, attachmentSize });
    });
  }

  /** The failed and the pending messages of all users. */
  getUnsentMessages() {
    return this.#run(async (tx) =>
      (await tx.objectStore('messages').index('state').getAll()).filter(isUnsent),
    );
  }

  /** Stores an unsent message. True once that is done. */
  async putUnsentMessage(row: ChatDbMessage): Promise<boolean> {
    const put = (file = row.file) => this.#run((tx) => tx.objectStore('messages').put({ ...row, file }));
    const putBytes = async (error: Error) => {
      // Safari's engine refuses some blobs, but takes their bytes.
      if (row.file instanceof Blob) return put(await row.file.arrayBuffer());
      throw error;
    };
    return Boolean(await put().catch(putBytes));
  }

  addUser(user: people.UserValues, isLoggedIn = false) {
    return this.#run((tx) => people.putUser(tx, user, isLoggedIn));
  }

  getLoggedInUser() {
    return this.#run(people.loggedInUser);
  }

  getUsers() {
    return this.#run((tx) => tx.objectStore('users').getAll());
  }

  /** All cached users, but only at the first call in the life of the page. */
  async loadUsers() {
    if (this.#usersFetched) return undefined;
    const users = await this.getUsers();
    if (users) log.info('chat-database.service.loadUsers()');
    this.#usersFetched = Boolean(users);
    return users;
  }

  /** At most ten cached users whose name or e-mail address begins with the text. */
  async searchUsers(text: string) {
    const begins = (value?: string) => value?.toLowerCase().startsWith(text.toLowerCase());
    return (await this.getUsers())
      ?.filter((user) => begins(user.displayName) || begins(user.email))
      .slice(0, 10);
  }

  /** Replaces the conversation's members. */
  setParticipants(accountId: string, conversationId: string, members: readonly Participant[]) {
    return this.#run(async (tx) => {
      await tx.objectStore('participants').delete(keysBelow(accountId, conversationId));
      await Promise.all(
        members.map((member) => people.putParticipant(tx, { ...member, accountId, conversationId })),
      );
    });
  }

  addParticipantIfConversationExists(member: Participant) {
    return this.#run(async (tx) => {
      const isCached = Boolean(await conversations.find(tx, member.conversationId, member.accountId));
      if (isCached) await people.putParticipant(tx, member);
      return isCached;
    });
  }

  deleteParticipant(accountId: string, conversationId: string, principalId: string) {
    return this.#run((tx) => tx.objectStore('participants').delete([accountId, conversationId, principalId]));
  }

  getParticipants(accountId: string, conversationId: string) {
    return this.#run((tx) => tx.objectStore('participants').getAll(keysBelow(accountId, conversationId)));
  }
}
