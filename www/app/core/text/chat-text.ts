import { handleClick, handleEvent } from '../dom/events.ts';
import { kivo } from '../kivo.ts';
import { openUrl, validateEmail } from './addresses.ts';
import { messageLines, previewPieces, type ChatPiece } from './chat-pieces.ts';
import { ChatEmoticons } from './emoticons.ts';
import { easeLayout, hasLongWord } from './long-text.ts';

const NO_BREAK_SPACE = '\u00a0';
/** The most pictures and links in one text. Thousands of them would stop the page. */
const MOST_ELEMENTS = 500;

/**
 * Appends a chat text with pictures for its emoticons. With `links`, as in a conversation, it also has its line
 * breaks, and links that open outside the app. Whatever people have written is only inserted as text.
 */
export function appendEmoticonText(text: string, parent: HTMLElement, links = false): void {
  if (!text) return;
  if (hasLongWord(text)) Object.assign(parent.style, { fontKerning: 'none', fontVariantLigatures: 'none' });
  const content = new DocumentFragment();
  let elements = 0;
  const nodeOf = ({ kind, text: words }: ChatPiece, emoticonClass: string): Node | string => {
    if (kind === 'text' || ++elements > MOST_ELEMENTS) return words;
    return kind === 'link' ? linkTo(words) : emoticon(words, emoticonClass);
  };
  if (links) {
    for (const [position, line] of messageLines(text).entries()) {
      if (position) content.append(document.createElement('br'));
      content.append(...line.map((piece) => nodeOf(piece, 'chat-emoticon')));
      // An empty line has no height, so it gets a blank.
      if (!line.some((piece) => piece.kind !== 'emoticon' && piece.text.trim()))
        content.append(NO_BREAK_SPACE);
    }
  } else {
    content.append(...previewPieces(text).map((piece) => nodeOf(piece, 'chat-emoticon-list')));
  }
  content.normalize();
  easeLayout(content);
  parent.appendChild(content);
}

function emoticon(text: string, className: string): HTMLImageElement {
  const picture = document.createElement('img');
  picture.className = className;
  picture.align = 'middle';
  picture.alt = text;
  picture.src = ChatEmoticons[text]!;
  return picture;
}

function linkTo(address: string): HTMLElement {
  const link = document.createElement('span');
  link.className = 'chat-www-link';
  link.role = 'link';
  link.tabIndex = 0;
  link.textContent = address;
  handleClick(link, () => {
    if (validateEmail(address)) kivo.externalUrl(`mailto:${address}`);
    else openUrl(address);
  });
  handleEvent(link, 'keydown', ({ key }) => key === 'Enter' && link.click());
  return link;
}
