import { send } from '../../../core/bus.ts';
import { kivo } from '../../../core/kivo.ts';
import { Locale } from '../../../core/locale.ts';
import { alt } from '../../../core/tracing/usage-metrics.ts';
import { FRAME } from '../../../core/utils/waiting.ts';
import { METRICS } from '../../../core/view/metrics.ts';
import type { View } from '../../../core/view/view.ts';
import type { ConversationContent } from '../../../items/chat/conversation-content.ts';
import type { IconName } from '../../../widgets/icon.ts';
import { ChatRow } from '../../../items/chat/chat-row.ts';
import { ContactQuery } from '../../../store/contacts/query.ts';
import type { ContextAction } from '../../../widgets/menus/context-menu.ts';
import { findsChat } from '../../parts/collaboration.ts';
import { RowList } from '../../parts/row-list.ts';

interface ListWords {
  label: string;
  icon: IconName;
  /** In an empty list. */
  none: string;
  /** When it can't be loaded. */
  failure?: { note: string; toast: [text: string, title: string] };
}

export const chatWords = (): ListWords => ({
  label: Locale.S.Chat,
  icon: 'chat',
  none: Locale.S.NoChatHistory,
});

/** Where a list has its conversations from. */
export interface ChatSource {
  /** Its tab's name on the page of messages. */
  key: string;
  /** As those name it who look for a row. */
  kind: 'chat' | 'ferrun-chat' | 'ferrun-stream';
  words(): ListWords;
  /** Only a page's first load asks a service. */
  load(isFirst: boolean): Promise<ConversationContent[]>;
  /** No more are on their way. */
  isComplete(): boolean;
  /** Whether the conversation was opened last. */
  isActive(chat: ConversationContent): boolean;
  /** Tells whether a search for this text finds one. */
  finder(text: string): (chat: ConversationContent) => boolean;
  find?(people: readonly string[], isGroup: boolean): Promise<{ id: unknown } | undefined>;
  /** What New does, where it doesn't have people picked. */
  begin?(): void;
  /** How the way to take some off the list is called, what the user is asked, and what then happens. */
  removal(): ContextAction;
  confirm(chats: ConversationContent[]): Promise<boolean>;
  remove(chats: ConversationContent[]): Promise<unknown>;
}

/** One that has no name is always found. */
export function findsPeople(text: string): (chat: ConversationContent) => boolean {
  const query = new ContactQuery(text);
  return (chat) => isNameless(chat) || findsChat(query, text, chat);
}

const isNameless = (chat: ConversationContent) => !/[\p{L}\p{N}]/u.test(chat.nameWith(''));

/** The newest first. */
export function listed(
  chats: readonly ConversationContent[],
  source: ChatSource,
  text: string,
): ConversationContent[] {
  const isFound = text.trim() ? source.finder(text) : () => true;
  return chats
    .filter((chat) => !chat.isHidden() && isFound(chat))
    .sort((a, b) => b.lastChatActivity - a.lastChatActivity);
}

/** Rows of conversations, and which of them is open beside the list. */
export class ConversationList extends RowList<ConversationContent> {
  private readonly source: ChatSource;
  /** Of conversations whose rows are to be drawn anew, by id: whether with their pictures. */
  private readonly changed = new Map<string, boolean>();

  constructor(view: View, container: HTMLElement, source: ChatSource) {
    super(view, container, {
      label: source.words().label,
      observer: `${source.key}list`,
      keyOf: (chat) => chat,
      makeRow: (chat) => new ChatRow(chat),
      updateRow: (row) => row.setInformation(),
      onSelect: (chat, row, byUser) => {
        // Opened anew, it would lose its place.
        if (byUser && this.indexOf(chat) === this.openPlace)
          return kivo.app.pages.topView?.()?.subView.sendMessage({ name: 'chosenAgain' });
        kivo.logCheckpoint(alt.checkpoint.ChatStartContinue);
        // Who is still typing a search goes on doing so.
        row.onSelect({
          flushSubPageStack: METRICS.isSplitScreen(),
          keepSearchAllOpen: !byUser,
          autoOpen: !byUser,
        });
      },
    });
    this.source = source;
  }

  /** -1 when it isn't listed. Ids from links come as text. */
  placeOf(convId: unknown): number {
    return this.items.findIndex(({ id }) => String(id) === String(convId));
  }

  /** The row's place of the conversation on top of the other pages. */
  get openPlace(): number {
    return this.placeOf(kivo.app.pages.topView?.()?.msg.chatConvId);
  }

  updateConversation(convId: unknown, withPicture = false): void {
    const id = String(convId);
    if (this.changed.size === 0) setTimeout(() => this.redrawChanged(), FRAME);
    this.changed.set(id, withPicture || this.changed.get(id) === true);
  }

  private redrawChanged(): void {
    for (const [id, withPicture] of this.changed)
      this.drawnRow(this.placeOf(id))?.setInformation(withPicture);
    this.changed.clear();
  }

  /** Whatever opened it, its row says so. */
  markOpen(): void {
    const element = this.chooser.elements[this.openPlace];
    if (!element || element === kivo.app.pages.originEl) return;
    send('setOriginElement', { element });
    this.chooser.multiselect((index) => this.chooser.elements[index] === element);
  }

  /** The one that was open last, else the first. */
  openLikeliest(): void {
    this.select(Math.max(0, this.items.findIndex(this.source.isActive)));
  }
}
