import { merge } from 'rxjs';
import { follow } from '../helpers/follow.ts';
import { oldestFirst, type AttachmentMeta } from '../records/message.ts';
import { services } from '../services/index.ts';
import { log } from '../services/log.ts';
import { Pages, type SetUp } from './pages.ts';

/** A file in the list. One that was stored without a message has no length. */
export type Attachment = Omit<AttachmentMeta, 'length'> & { length?: number };

/** The files of the conversation, newest first. */
export class Attachments {
  list: readonly Attachment[] = [];
  pages: Pages<Attachment>;

  #setUp: SetUp;
  #isStarted = false;
  /** The names of deleted files: a page that was on its way may still hold them. */
  #deleted = new Set<string>();

  constructor(setUp: SetUp) {
    this.#setUp = setUp;
    this.pages = this.#fromNewest();
  }

  #fromNewest(): Pages<Attachment> {
    const { conversationId } = this.#setUp;
    const where = 'chat-info.component.getAttachments()';
    return new Pages<Attachment>(this.#setUp, {
      where,
      request: (query) =>
        services.hub.chat.getAttachments({ conversationId, ...query, $Orderby: 'createdOn desc' }),
      prepare: (files) => services.directory.getPrincipals(files.map(({ createdBy }) => createdBy)),
      take: (files) => {
        log.info(`${where}: Got attachments`, conversationId);
        this.#merge(files);
      },
    });
  }

  /** Begins to load the files. Only the first call counts. */
  start(): void {
    if (this.#isStarted) return;
    this.#isStarted = true;
    const { hub, uploads, conversations } = services;
    const { signal, conversationId } = this.#setUp;
    follow(merge(uploads.attachmentManualNotify$, hub.attachmentsChanged$), signal, (file) =>
      this.#add(file),
    );
    follow(hub.attachmentsDeleted$, signal, (name) => this.#remove(name));
    follow(conversations.askedAgain$, signal, (id) => {
      if (id !== conversationId) return;
      this.pages = this.#fromNewest();
      void this.pages.more();
    });
    void this.pages.more();
  }

  /** Adds an announced file. An upload is announced twice, first without its name: that one is ignored. */
  #add(file: Attachment): void {
    if (file.conversationId !== this.#setUp.conversationId || !file.displayName) return;
    log.info('chat-info.component.handleAttachment(): Attachment Received', file.name);
    void services.directory.getPrincipal(file.createdBy);
    this.#merge([file]);
    this.#setUp.changed();
  }

  #remove(name: string): void {
    const { conversationId, changed } = this.#setUp;
    this.#deleted.add(name);
    if (!this.list.some((file) => file.name === name)) return;
    log.info('chat-info.component.listenForAttachments(): Attachment was removed', conversationId, name);
    this.list = this.list.filter((file) => file.name !== name);
    this.pages.recede();
    changed();
  }

  #merge(files: readonly Attachment[]): void {
    const byName = new Map(this.list.map((file) => [file.name, file]));
    for (const file of files) {
      if (typeof file.name === 'string' && !this.#deleted.has(file.name))
        byName.set(file.name, { ...byName.get(file.name), ...file });
    }
    this.list = [...byName.values()].sort((a, b) => oldestFirst(b, a));
  }
}
