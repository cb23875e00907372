import { afterEach, expect, test, vi } from 'vitest';
import { en } from '../../lang/en.ts';
import { USER } from '../server/user/index.ts';
import { WSP } from '../server/socket/index.ts';
import { DialogUtils } from '../widgets/dialogs/dialog-utils.ts';
import { kivo } from '../core/kivo.ts';
import { Locale } from '../core/locale.ts';
import { chatMessageText, checkChatAvailable, chatTitle, type ChatMessage } from './texts.ts';

Object.assign(Locale, en);
const nobody = { ...USER };
afterEach(() => {
  Object.assign(USER, nobody);
  vi.restoreAllMocks();
});

const me = { id: '7', firstName: 'Mia', lastName: 'Kern' };
const anna = { id: '8', firstName: 'Anna', lastName: 'Berg' };
const ben = { id: '9', lastName: 'Ben' };
const carl = { id: '10', firstName: 'Carl', lastName: 'Moser' };

test.each([
  { participants: [me, anna], title: 'Anna Berg' },
  { participants: [me], title: 'Mia Kern' },
  { participants: [], title: 'Mia Kern' },
  { participants: [anna, me, ben, carl], title: 'Anna, Ben & Carl' },
  { participants: ['mia', 'anna'], title: 'anna' },
])('a chat is called $title', ({ participants, title }) => {
  Object.assign(USER, { contact: me, account: { contactID: '7' }, getUserLogin: () => 'mia' });
  const given = [...participants];
  expect(chatTitle(given)).toBe(title);
  expect(given).toEqual(participants);
});

test('before the user is known, everybody is named', () => {
  expect(chatTitle([me, anna])).toBe('Mia & Anna');
  expect(chatTitle([])).toBe('');
});

test.each<[ChatMessage, string]>([
  [{ _messageType: 'chatMessage', message: 'Hi' }, 'Hi'],
  [{ _messageType: 'left', message: 'Anna left' }, 'Anna left'],
  [{ _messageType: 'chatstart', message: 'x' }, ''],
  [{ _messageType: 'chat_conv_cleared' }, 'Chat history cleared'],
  [{ _messageType: 'chatFileLinkMessage', url: 'https://server/files/plan.pdf' }, 'plan.pdf'],
  [{ _messageType: 'other', message: 'x' }, 'Unknown message type'],
  [{ body: 'hi' }, 'hi'],
  [{}, ''],
])('the message %o says "%s"', (message, text) => {
  expect(chatMessageText(message)).toBe(text);
});

test.each([
  { network: 2, session: 1, server: true, cloud: true },
  { network: 2, session: 0, server: false, cloud: true },
  { network: 0, session: 1, server: false, cloud: false },
] as const)('network $network and session $session', async ({ network, session, ...expected }) => {
  kivo.getNetworkStatus = (callback) => callback(network, '');
  vi.spyOn(WSP, 'getStatus').mockReturnValue(session);
  const showToast = vi.spyOn(DialogUtils, 'showToast').mockReturnValue({} as never);
  const available = (networkOnly: boolean) =>
    checkChatAvailable(networkOnly).then(
      () => true,
      (reason) => reason,
    );
  expect({ server: await available(false), cloud: await available(true) }).toEqual(expected);
  const refusals = Object.values(expected).filter((chat) => !chat);
  expect(showToast.mock.calls.map(([text]) => text)).toEqual(refusals.map(() => Locale.S.NoChatConnection));
});
