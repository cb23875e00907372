import { beforeEach, expect, test, vi } from 'vitest';
import { Locale } from '../../core/locale.ts';
import type { FerrunChatContent } from '../../items/chat/cloud/ferrun-chat-content.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { useDatastore } from '../../store/datastore.ts';
import { cloud } from '../state.ts';
import { conversations } from './tables.ts';
import { convertTagsToVisibilityProperty, hideConversation } from './visibility.ts';

vi.mock('../../widgets/dialogs/ok-dialogs.ts', async (original) => ({
  ...(await original()),
  showToast() {},
}));
beforeEach(() => {
  Object.assign(Locale, { S: {} });
  useDatastore({ deleteWZChatData: async () => {} } as never);
  cloud.userClaims = { principalId: 'me' } as typeof cloud.userClaims;
});

test.each([
  ['with the member as they are now', { userId: 'me', conversationVisibility: 'HIDDEN' }, true],
  ['with the member as they were', { userId: 'me' }, false],
])('a conversation is hidden when the service answers %s: %s', async (_, answer, isHidden) => {
  cloud.chatService = { updateParticipant: async () => answer } as never;
  expect(await hideConversation('c')).toBe(isHidden);
});

test('the tags of old versions hide no conversation in which somebody has written since', async () => {
  const hidden: string[] = [];
  for (const [id, isUnread] of [
    ['old', false],
    ['new', true],
  ] as const) {
    const updateHidden = () => hidden.push(id);
    const conversation = { id, getUnread: () => isUnread, isHidden: () => true, updateHidden };
    conversations.set(id, conversation as unknown as FerrunChatContent);
  }
  cloud.chatService = {
    getTags: async () => ({ _embedded: { items: [{ id: 'hidden by me' }] } }),
    updateParticipant: async () => ({ conversationVisibility: 'HIDDEN' }),
  } as never;
  vi.spyOn(SETTINGS, 'get').mockReturnValue(true);
  const done = vi.spyOn(SETTINGS, 'set').mockReturnValue(undefined as never);
  await convertTagsToVisibilityProperty();
  expect(hidden).toEqual(['old']);
  expect(done).toHaveBeenCalledWith('ferrunTagConversionRequired', false);
});
