import { beforeEach, expect, test, vi } from 'vitest';
import { Locale } from '../../core/locale.ts';
import { cloud } from '../state.ts';
import { hideConversation } from './visibility.ts';

vi.mock('../../widgets/dialogs/ok-dialogs.ts', async (original) => ({
  ...(await original()),
  showToast() {},
}));
beforeEach(() => {
  Object.assign(Locale, { S: {} });
  cloud.userClaims = { principalId: 'me' } as typeof cloud.userClaims;
});

test.each([
  ['with nothing', '', true],
  ['with the member as they are now', { userId: 'me', conversationVisibility: 'HIDDEN' }, true],
  ['with the member as they were', { userId: 'me' }, false],
])('a conversation is hidden when the service answers %s: %s', async (_, answer, isHidden) => {
  cloud.chatService = { updateParticipant: async () => answer } as never;
  expect(await hideConversation('c')).toBe(isHidden);
});
