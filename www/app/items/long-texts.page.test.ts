import { beforeEach, expect, test } from 'vitest';
import { en } from '../../lang/en.ts';
import { createDiv } from '../core/dom/elements.ts';
import { kivo } from '../core/kivo.ts';
import { Locale } from '../core/locale.ts';
import { BaseContentInterface } from './base.ts';
import { ContactCardContainer } from './containers/contact-card-container.ts';
import { InCallContainer } from './containers/line/in-call-container.ts';
import { LineContainer } from './containers/line/line-container.ts';
import { MeetContainer } from './containers/line/meet-container.ts';
import { SearchContainer } from './containers/line/search-container.ts';
import { StreamMeetParticipantContainer } from './channels/participant-container.ts';
import { ChatRow } from './chat/chat-row.ts';
import { defineItems } from './index.ts';
import { ShortcutContainer } from './shortcut/shortcut-container.ts';

beforeEach(() => {
  Object.assign(Locale, en);
  Object.assign(kivo, { v: { w: 800, h: 600 }, app: { pages: {}, networkState: 2 } });
  defineItems();
  document.body.replaceChildren();
});

/** Says the same wherever it is asked for a text. */
function contentWith(text: string): BaseContentInterface {
  const line = () => ({ text, highlightIndexArray: [0, 5, 39_000, text.length] });
  return Object.assign(new BaseContentInterface(), {
    getFirstLinePrimaryContent: () => text,
    getFirstLineSecondaryContent: () => text,
    getSecondLinePrimaryContent: () => text,
    getSecondLineSecondaryContent: () => text,
    getSearchFirstLinePrimaryContent: line,
    getSearchSecondLinePrimaryContent: line,
    hasShortcutFirstLineContent: () => true,
    hasCategory: () => true,
    getCategory: async () => text,
    getParticipantName: () => text,
  });
}

const texts = {
  'letters that the typeface would fit to each other': 'AVATo'.repeat(8000),
  'accents on one letter': `a${'\u0301'.repeat(39_999)}`,
  smileys: ':-)'.repeat(13_000),
  'people in one family': '👩\u200d'.repeat(13_000),
};

const containers = {
  LineContainer,
  SearchContainer,
  InCallContainer,
  MeetContainer,
  ChatRow,
  ContactCardContainer,
  ShortcutContainer,
  StreamMeetParticipantContainer,
};

test.each(Object.entries(texts))('no item brings %s without end to the page', async (_what, text) => {
  for (const [name, Container] of Object.entries(containers)) {
    const frame = createDiv(document.body);
    new (Container as new (content: unknown) => LineContainer)(contentWith(text)).createUI(frame);
    await Promise.resolve();
    const [start] = [...text];
    expect(frame.textContent + frame.innerHTML, name).toContain(start);
    const parts = document.createTreeWalker(frame, NodeFilter.SHOW_TEXT);
    while (parts.nextNode()) expect(parts.currentNode.nodeValue!.length, name).toBeLessThan(1010);
    for (const { attributes } of frame.querySelectorAll('*'))
      for (const { value } of attributes) expect(value.length, name).toBeLessThan(1010);
  }
});
