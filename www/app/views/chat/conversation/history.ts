import { constants } from '../../../chat/constants.ts';
import { countsAsUnread } from '../../../chat/history.ts';
import { ownLogin } from '../../../chat/participants.ts';
import type { ServerChatMessage } from '../../../chat/records.ts';
import { ce, createDiv, setClass } from '../../../core/dom/elements.ts';
import { handleEvent } from '../../../core/dom/events.ts';
import { dateString } from '../../../core/text/times.ts';
import { ChatMessageContainer } from '../../../items/chat/chat-message-container.ts';
import { ChatMessageContent } from '../../../items/chat/chat-message-content.ts';

/** So many older messages are drawn at a time. */
const BATCH = 20;
/** In ms: one sender's messages that follow each other sooner stand together. */
const RUN = 5 * 60_000;
/** In pixels: so near to the end counts as there. */
const NEAR = 8;

const notes: readonly string[] = [constants.CHAT_JOINED, constants.CHAT_LEFT, constants.CHAT_CLEARED];

interface Entry {
  element: HTMLElement;
  content: ChatMessageContent;
  /** None for a line that only says what happened. */
  bubble?: ChatMessageContainer;
}

/** Where the part of a history begins that is drawn at first: whole batches, until one begins with what was read. */
function firstShown(messages: readonly ServerChatMessage[]): number {
  let start = Math.max(0, messages.length - BATCH);
  while (start > 0 && !messages[start]!._read) start = Math.max(0, start - BATCH);
  return start;
}

/** A conversation's messages by their days. Older ones are drawn as the user comes near them. */
export class History {
  isGroupChat = false;

  private readonly area: HTMLElement;
  private older: ServerChatMessage[] = [];
  private entries: Entry[] = [];
  private readonly seen = new Set<unknown>();
  private isAtEnd = true;
  private isScrollDue = false;
  /** The area's, as last reported. */
  private height = 0;

  constructor(area: HTMLElement, signal: AbortSignal) {
    this.area = area;
    handleEvent(area, 'scroll', () => this.onScroll(), { passive: true });
    // A keyboard, or a field that grows, leaves the last message in view.
    const sizes = new ResizeObserver(() => {
      this.height = area.clientHeight;
      if (this.isAtEnd) area.scrollTop = area.scrollHeight;
      this.fill();
    });
    sizes.observe(area);
    signal.addEventListener('abort', () => sizes.disconnect());
  }

  get hasMessages(): boolean {
    return this.entries.some(({ bubble }) => bubble);
  }

  /** Shows the history from where the user has stopped reading. */
  show(messages: readonly ServerChatMessage[]): void {
    const { area } = this;
    this.clear();
    this.older = [...messages];
    this.drawOlder(messages.length - firstShown(messages));
    const unread = this.entries.find(({ content }) => countsAsUnread(content.item))?.element;
    area.scrollTop = unread ? unread.offsetTop - area.clientHeight / 4 : area.scrollHeight;
    this.onScroll();
  }

  clear(): void {
    this.older = [];
    this.entries = [];
    this.seen.clear();
    this.area.replaceChildren();
  }

  add(message: ServerChatMessage): void {
    const entry = this.makeEntry(message);
    if (!entry) return;
    this.dayOf(entry, 'end').append(entry.element);
    join(this.entries.at(-1), entry);
    this.entries.push(entry);
    this.scrollToEnd();
  }

  setStatus(messageId: string, state: string): void {
    const isIt = (message: ServerChatMessage) =>
      message.messageId === messageId && message.from === ownLogin();
    this.entries.findLast(({ content }) => isIt(content.item))?.bubble?.setStatus(state);
  }

  /** The directory knows more than it did. */
  nameSenders(): void {
    for (const { content, bubble } of this.entries) if (!content.person) bubble?.showSender();
  }

  /** Once for all that come in one frame. */
  private scrollToEnd(): void {
    this.isAtEnd = true;
    if (this.isScrollDue) return;
    this.isScrollDue = true;
    requestAnimationFrame(() => {
      this.isScrollDue = false;
      this.area.scrollTop = this.area.scrollHeight;
    });
  }

  private onScroll(): void {
    const { scrollTop, scrollHeight, clientHeight } = this.area;
    // An area that has just shrunk was not scrolled by that.
    this.isAtEnd = scrollHeight - Math.max(clientHeight, this.height) - scrollTop < NEAR;
    this.fill();
  }

  /** In the upper half there is more above. What the user sees stays where it is. */
  private fill(): void {
    const { area } = this;
    const isHigh = () =>
      area.clientHeight > 0 && area.scrollTop <= (area.scrollHeight - area.clientHeight) / 2;
    while (this.older.length > 0 && isHigh()) {
      const fromEnd = area.scrollHeight - area.scrollTop;
      this.drawOlder(BATCH);
      area.scrollTop = area.scrollHeight - fromEnd;
    }
  }

  private drawOlder(count: number): void {
    for (const message of this.older.splice(-count).reverse()) {
      const entry = this.makeEntry(message);
      if (!entry) continue;
      this.dayOf(entry, 'start').firstElementChild!.after(entry.element);
      join(entry, this.entries[0]);
      this.entries.unshift(entry);
    }
  }

  /** The section at that end of the list, if it is the entry's day; else a new one there. */
  private dayOf({ content }: Entry, side: 'start' | 'end'): HTMLElement {
    const { area } = this;
    const day = content.date.toDateString();
    const outer = (side === 'end' ? area.lastElementChild : area.firstElementChild) as HTMLElement | null;
    if (outer?.dataset.day === day) return outer;
    const section = createDiv(null, 'chat-day');
    section.dataset.day = day;
    ce('h2', 'chat-day-name', '', section).textContent = dateString(content.date);
    if (side === 'end') area.append(section);
    else area.prepend(section);
    return section;
  }

  /** Nothing for what has no words, or is shown already. */
  private makeEntry(message: ServerChatMessage): Entry | undefined {
    const { _id, from, time, _messageType: type } = message;
    const content = new ChatMessageContent({ ...message, isGroupChat: this.isGroupChat });
    const text = content.getTypedText();
    const key = time ? `${from}_${time}_${text}` : _id;
    if (!text.trim() || this.seen.has(key)) return undefined;
    this.seen.add(key);
    if (notes.includes(type)) {
      const element = ce('p', 'chat-note');
      element.textContent = text;
      return { element, content };
    }
    const bubble = new ChatMessageContainer(content, { incoming: from !== ownLogin() });
    const entry = { element: createDiv(null), content, bubble };
    bubble.createUI(entry.element);
    bubble.onRemoved = () => this.forget(entry);
    return entry;
  }

  private forget(entry: Entry): void {
    const place = this.entries.indexOf(entry);
    if (place < 0) return;
    this.entries.splice(place, 1);
    join(this.entries[place - 1], this.entries[place]);
    for (const name of this.area.querySelectorAll('.chat-day-name:only-child')) name.parentElement!.remove();
  }
}

/** Marks an entry that goes on with the one before it. */
function join(before: Entry | undefined, entry: Entry | undefined): void {
  if (!entry?.bubble) return;
  const goesOn =
    before?.bubble &&
    before.content.from === entry.content.from &&
    before.element.parentElement === entry.element.parentElement &&
    entry.content.getTime() - before.content.getTime() < RUN;
  setClass(entry.element, 'goes-on', Boolean(goesOn));
}
