import { expect, test } from 'vitest';
import type { ChatViewConfig } from '../records/config.ts';
import { contentTypes } from '../records/content-types.ts';
import type { Message } from '../records/message.ts';
import { messageOf } from './messages.fixture.ts';
import { controlsOf, entriesOf, type Facts } from './options.ts';

const changes = {
  showMessageOptionsEdit: true,
  showMessageOptionsDelete: true,
  showMessageOptionsSelect: true,
};
const bare = { hideMessageOptionsReaction: true, hideMessageOptionsReply: true };

type Case = Partial<Facts> & { config?: ChatViewConfig; record?: Partial<Message> };

const factsOf = ({ config = changes, record, ...facts }: Case): Facts => ({
  message: messageOf(contentTypes.TEXT, 'Hello', record),
  kind: 'words',
  settings: { config },
  isMine: true,
  isMobile: false,
  isDelivered: true,
  hasTranslation: false,
  hasPdf: false,
  simpleType: undefined,
  allowEditDelete: true,
  participantCount: 3,
  ...facts,
});

test.each<[string, Case, string]>([
  [
    'a translated text with a PDF',
    { hasTranslation: true, hasPdf: true },
    'reactions translate preview reply more',
  ],
  ['a whisper', { kind: 'whisper' }, ''],
  ['a failed message', { record: { wzCompChat_state: 'failed' } }, ''],
  ['an SMS conversation', { config: { smsMode: true } }, ''],
  ['the other’s message in a chat of two', { isMine: false, participantCount: 2 }, 'reactions reply'],
  ['a menu that would be empty', { isMine: false, isDelivered: false }, 'reactions reply'],
  ['a text without reactions and reply', { config: bare, hasTranslation: true }, ''],
  ['a picture without reactions and reply', { config: bare, simpleType: 'image' }, 'download more'],
  ['a clip on a desktop', { simpleType: 'audio' }, 'reactions reply more'],
  ['a clip on a phone', { simpleType: 'audio', isMobile: true }, 'reactions download reply more'],
  ['a PDF on a phone', { hasPdf: true, isMobile: true }, 'reactions reply more'],
])('the bar of %s', (_, facts, controls) => {
  expect(controlsOf(factsOf(facts)).join(' ')).toBe(controls);
});

test.each<[string, Case, string]>([
  ['an own text', {}, 'edit select info delete'],
  [
    'an own file',
    { kind: 'attachment', record: { contentType: contentTypes.ATTACHMENT } },
    'select info delete',
  ],
  ['another’s text', { isMine: false }, 'info'],
  ['a user whom the policy forbids changes', { allowEditDelete: false }, 'select info'],
  ['a search result', { isDelivered: false }, 'edit delete'],
  ['a host that offers no changes', { config: {} }, 'info'],
])('the menu of %s', (_, facts, entries) => {
  expect(entriesOf(factsOf(facts)).join(' ')).toBe(entries);
});
