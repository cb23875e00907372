/*
 * Draws chat messages of many kinds from made-up records, once in the dark and once in the light
 * theme. Two functions supply the messages and a third the files that attachments refer to by
 * name. Showing an entry first signs in with those files, then for each theme sets it, makes a
 * list and fills it with newly built messages. The order counts, as the theme is a setting of a
 * shared service and not of a list.
 */
import { createDiv } from '../../../www/app/core/dom/elements.ts';
import { listIn, pictureFile, signIn } from '../../../www/libs/ferrun-chat/message-item/list.fixture.ts';
import { messageOf } from '../../../www/libs/ferrun-chat/message-item/messages.fixture.ts';
import { contentTypes as types } from '../../../www/libs/ferrun-chat/records/content-types.ts';
import type { Message } from '../../../www/libs/ferrun-chat/records/message.ts';
import { themeService } from '../../../www/libs/ferrun-chat/services/theme.ts';
import { showTooltips } from '../../../www/libs/ferrun-chat/ui-kit/tooltip.ts';
import type { Entry } from './index.ts';

const own = { createdBy: 'ann' };
const coords = { latitude: 52.5163, longitude: 13.3777 };
/**
 * Wraps items in the shape of an embedded collection and takes the count from them, so the two
 * can't disagree: the two thumbs below give a count of 2.
 */
const embedded = (items: object[]) => ({ count: items.length, _embedded: { items } });
/**
 * The author's name doubles as the id of the reaction, which keeps the ids distinct as long as
 * nobody reacts twice.
 */
const thumbs = ['ann', 'carla'].map((createdBy) => ({ createdBy, reactionId: createdBy, reaction: '👍' }));

/**
 * A function and not a list, so that each theme gets messages of its own. Some bodies are odd on
 * purpose: a tag inside plain text, an unknown content type, and a location without a position.
 * The last four messages differ only in their text and their sending state.
 */
const words = () => [
  messageOf(
    types.TEXT,
    '@here the run sheet is at https://wiki.example/launch 🎉\nA second line, with a <b> in it.',
  ),
  messageOf(types.TEXT, 'We expect 140 guests.', {
    modifiedOn: '2026-03-02T10:05:00Z',
    _embedded: { reactions: embedded(thumbs) } as Message['_embedded'],
  }),
  messageOf(types.TEXT, 'À huit heures.', {
    _embedded: { translations: embedded([{ body: 'At eight.' }]) } as Message['_embedded'],
  }),
  messageOf(types.HTML, '<p>Still <b>open</b>:</p><ul><li>Name badges</li><li>A microphone</li></ul>'),
  messageOf(
    types.SYSTEMMESSAGE,
    { lookupCode: 'x', lookupText: '{0} has joined', data: ['@carla'] },
    { createdBy: 'system' },
  ),
  messageOf(types.WHISPER, 'The cake is a surprise.'),
  messageOf(types.WHISPER, 'errormsg::There is no such command.'),
  messageOf('application/vnd.example.poll', '{}'),
  messageOf(types.LOCATION, 'no position'),
  messageOf(
    types.QUOTED,
    {
      cite: { createdBy: 'bob', createdOn: '2026-03-01T09:00:00Z', body: 'Nine or ten?' },
      content: { body: 'Ten.' },
    },
    own,
  ),
  messageOf(types.TEXT, 'Read', {
    ...own,
    wzCompChat_lastMessageToCheckForRead: true,
    wzCompChat_readList: ['bob', 'carla'],
  }),
  ...(['sent', 'sending', 'pending', 'failed'] as const).map((state) =>
    messageOf(types.TEXT, `A message that is ${state}`, {
      ...own,
      createdOn: '2026-03-02T11:00:00Z',
      modifiedOn: '',
      wzCompChat_state: state,
      wzCompChat_mostRecentSent: true,
    }),
  ),
];

/**
 * The attachment ids at the top must match the keys of the files below, and the header picture of
 * the action card uses “View.png” a second time.
 */
const cards = () => [
  ...['View.png', 'Poster.png', 'Budget.xlsx', 'Agenda.pdf', 'Note.wav', 'Teaser.mp4', 'Refused.docx'].map(
    (id) => messageOf(types.ATTACHMENT, id),
  ),
  messageOf(types.VOICEMAIL, { record: { recordingId: 'r1' } }),
  messageOf(types.MISSEDCALL, {
    record: { from: '+49 30 5550 199', fromName: 'Hotel am Park', createdOn: '2026-03-02T09:41:00Z' },
  }),
  messageOf(types.LOCATION, { coords }),
  messageOf(types.LOCATION, { coords }, { wzCompChat_hideLocation: true }),
  messageOf(types.ACTIONCARD, {
    headerImageUrl: 'file://View.png',
    title: 'Lunch today',
    subTitle: 'Orders close at 11:30',
    body: 'Pumpkin curry with rice.',
    buttons: [
      { action: 'post-message', title: 'Count me in' },
      { action: 'phone', title: 'No number to call' },
    ],
  }),
  messageOf(types.MSADAPTIVECARD, {
    type: 'AdaptiveCard',
    version: '1.4',
    body: [
      { type: 'TextBlock', text: 'Holiday request', weight: 'Bolder' },
      { type: 'Input.Text', id: 'note', placeholder: 'A note' },
    ],
    actions: [
      { type: 'Action.Submit', title: 'Approve', style: 'positive' },
      { type: 'Action.Submit', title: 'Decline' },
    ],
  }),
];

/**
 * A value may be a blob, a promise of one, or a number in place of a file, as for “Refused.docx”.
 * The poster gets 3 << 20, that is 3,145,728, zero bytes added behind its picture, which makes the
 * file large while the picture stays 300 by 400. The four documents and media files are 48,000
 * zero bytes each, so they have a size but no real content.
 */
const files = () =>
  new Map<string, Blob | number | Promise<Blob>>([
    ['View.png', pictureFile(480, 270)],
    ['Poster.png', pictureFile(300, 400).then((small) => new Blob([small, new Uint8Array(3 << 20)]))],
    ...['Budget.xlsx', 'Agenda.pdf', 'Note.wav', 'Teaser.mp4'].map(
      (id) => [id, new Blob([new Uint8Array(48_000)])] as const,
    ),
    ['Refused.docx', 503],
  ]);

/** An entry with the same messages in each theme. */
const entry = (name: string, title: string, messagesOf: () => Message[]): Entry => ({
  name,
  title,
  show(stage, signal) {
    signIn(files());
    showTooltips(stage, signal);
    for (const theme of ['dark', 'light']) {
      // Set before the list is drawn. As “light” comes last, it is the theme that remains in the
      // service afterwards.
      themeService.setTheme(theme);
      const list = createDiv(null, 'gallery-messages');
      // Each list goes to the front, so the light one, drawn second, ends up above the dark one.
      stage.prepend(list);
      // Numbers the copies m0, m1 and so on, so ids are unique within a list but the same in both.
      const messages = messagesOf().map((message, at) => ({ ...message, messageId: `m${at}` }));
      listIn(list).show(messages, { config: { enableTwemoji: true } });
    }
  },
});

export const messages: Entry[] = [
  entry('messages', 'Messages', words),
  entry('cards', 'Files and cards', cards),
];
