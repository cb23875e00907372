import type { ChatViewConfig } from '../../records/config.ts';
import { services } from '../../services/index.ts';
import { log } from '../../services/log.ts';
import { t } from '../../services/texts.ts';
import { emoticonBefore } from '../emoji/emoticons.ts';
import type { EmojiPick } from '../emoji/entry.ts';
import { EmojiMenu } from '../emoji/menu.ts';
import { emojiPicture } from '../emoji/picture.ts';
import { Typeahead } from '../typeahead.ts';
import { candidateRow, fetchMentions, searchable, type Candidate } from './candidates.ts';
import {
  caretIn,
  chipAtCaret,
  insert,
  insertContent,
  keepLineBreak,
  rangeOf,
  select,
  selectionIn,
} from './caret.ts';
import { mentionChip } from './chip.ts';
import { queryAt } from './query.ts';

interface Editable {
  element: HTMLElement;
  /** The beginning of the element's lines in the log. */
  name: string;
  signal: AbortSignal;
  config(): ChatViewConfig | undefined;
  participants(): readonly { userId: string }[];
  hasEmojiPictures(): boolean;
  /** Whether the text fits in the selection's place. When it doesn't, the user has been told. */
  hasRoomFor(text: string): boolean;
  redraw(): void;
}

/** Gives an editable element its mention list, its emoji picker and its emoticons. */
export class MentionHelper {
  readonly list: Typeahead<Candidate>;
  readonly emoji: EmojiMenu;
  #owner: Editable;
  /** Where the selection was when it last lay in the element. It follows changes of the text by itself. */
  #lastSelection: Range | undefined;
  /** Whether the last mention has brought a blank, and nothing was typed since. */
  #hasGivenBlank = false;

  constructor(owner: Editable) {
    const { element, signal } = (this.#owner = owner);
    this.list = new Typeahead(
      {
        field: element,
        label: () => t('wz_chat.mentionList'),
        row: (candidate) => candidateRow(candidate, owner.config()?.reverseMentionSearchNames),
        idOf: ({ userId }) => userId,
        choose: (candidate) => this.#enterMention(candidate),
      },
      signal,
    );
    this.emoji = new EmojiMenu({
      field: element,
      hasPictures: () => owner.hasEmojiPictures(),
      pick: (pick) => this.#onEmojiClick(pick),
      redraw: () => owner.redraw(),
    });
    element.addEventListener('beforeinput', (event) => this.#replaceChipWhole(event), { signal });
    element.addEventListener('beforeinput', (event) => this.#keepOneBlank(event), { signal });
    element.addEventListener('dblclick', (event) => this.#selectChip(event), { signal });
    element.addEventListener('input', (event) => this.#typed(event as InputEvent), { signal });
    element.addEventListener('compositionend', () => this.#checkForEmojis(), { signal });
    element.addEventListener('blur', () => this.#recordSelection(), { signal });
    document.addEventListener('selectionchange', () => this.#caretMoved(), { signal });
    signal.addEventListener('abort', () => this.close());
  }

  takesKey(event: KeyboardEvent): boolean {
    return this.list.takesKey(event) || this.emoji.dropdown.takesKey(event);
  }

  close(): void {
    this.list.close();
    this.emoji.dropdown.close();
  }

  /** Gives the element the focus. The caret goes to the given end, or else back to where it was. */
  focus(caret?: 'start' | 'end'): void {
    const { element } = this.#owner;
    const last = this.#lastSelection;
    if (!element.isConnected || (!caret && element.matches(':focus'))) return;
    element.focus({ preventScroll: true });
    if (!caret && last && element.contains(last.commonAncestorContainer)) return select(last);
    getSelection()?.collapse(element, caret === 'start' ? 0 : element.childNodes.length);
    element.scrollTop = caret === 'start' ? 0 : element.scrollHeight;
  }

  /** Called when the element has another text. */
  forgetCaret(): void {
    this.#lastSelection = undefined;
  }

  #recordSelection(): void {
    this.#lastSelection = selectionIn(this.#owner.element)?.cloneRange() ?? this.#lastSelection;
  }

  /** Drops a blank that is typed behind a new mention, which has one already. */
  #keepOneBlank(event: InputEvent): void {
    const caret = caretIn(this.#owner.element);
    const isBehind = caret?.offset === 1 && caret.node.previousSibling instanceof HTMLElement;
    if (this.#hasGivenBlank && isBehind && event.data === ' ') event.preventDefault();
    this.#hasGivenBlank = false;
  }

  #caretMoved(): void {
    if (!this.#owner.element.matches(':focus')) return;
    this.#recordSelection();
    if (!this.#query()) this.list.close();
  }

  #typed({ inputType, isComposing }: InputEvent): void {
    if (inputType === 'insertText' && !isComposing) this.#checkForEmojis();
    this.#checkForMentions();
  }

  #query(): { text: string; range: Range } | undefined {
    const caret = caretIn(this.#owner.element);
    const query = caret && queryAt(caret.node.data, caret.offset);
    return query && { text: query.text, range: rangeOf(caret.node, query) };
  }

  #checkForMentions(): void {
    const { hideMentions, smsMode } = this.#owner.config() ?? {};
    const query = hideMentions || smsMode ? undefined : this.#query();
    if (!query) return this.list.close();
    const lookup = fetchMentions(query.text, this.#owner.participants());
    const typed = searchable(query.text).split(/\s+/);
    void this.list.offer(
      lookup.catch(log.failure(`${this.#owner.name}.fetchMentions(): Error`)),
      ({ displayName, email = '' }) =>
        typed.every((word) => searchable(`${displayName} ${email}`).includes(word)),
      query.range,
    );
  }

  #enterMention({ userId, displayName, email, avatars }: Candidate): void {
    const query = this.#query();
    if (!query) return;
    log.info(`${this.#owner.name}.enterMention()`, userId);
    select(query.range);
    if (!this.#owner.hasRoomFor(`@${userId} `)) return getSelection()?.collapseToEnd();
    // Stored first, so that the chip has its name at once.
    if (userId !== 'here') services.directory.setCacheValues(userId, displayName!, email, avatars);
    const content = new DocumentFragment();
    content.append(mentionChip(`@${userId}`), ' ');
    insertContent(this.#owner.element, content);
    this.#hasGivenBlank = true;
  }

  #checkForEmojis(): void {
    const caret = caretIn(this.#owner.element);
    const emoticon = caret && emoticonBefore(caret.node.data, caret.offset);
    if (!emoticon) return;
    select(rangeOf(caret.node, { start: emoticon.start, end: caret.offset }));
    if (this.#owner.hasEmojiPictures()) insert(emojiPicture(emoticon.emoji), ' ');
    else insert(`${emoticon.emoji} `);
  }

  #onEmojiClick({ native }: EmojiPick): void {
    this.focus();
    if (this.#owner.hasRoomFor(native))
      insert(this.#owner.hasEmojiPictures() ? emojiPicture(native) : native);
  }

  /** Selects a chip that is about to be deleted: not every browser takes it as one character or word. */
  #replaceChipWhole(event: InputEvent): void {
    const { inputType, isComposing } = event;
    const [, unit, way] = /^delete(Content|Word)(Backward|Forward)$/.exec(inputType) ?? [];
    const side = way === 'Backward' ? 'previousSibling' : 'nextSibling';
    const range = unit && chipAtCaret(this.#owner.element, side, unit === 'Word');
    if (range) select(range);
    if (isComposing || /^(insertLineBreak|history)/.test(inputType) || !keepLineBreak()) return;
    if (inputType.startsWith('delete')) event.preventDefault();
  }

  /** Selects the chip under a double click: to the browser, what can't be edited is no word. */
  #selectChip({ target }: MouseEvent): void {
    const chip = target instanceof Element && target.closest('.vx-mention-placeholder');
    if (!chip) return;
    const range = new Range();
    range.selectNode(chip);
    select(range);
  }
}
