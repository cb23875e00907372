import { expect, test, vi } from 'vitest';
import { nullFunc } from '../../core/namespace.ts';
import { roof } from '../../core/roof.ts';
import { useDatastore } from '../../store/datastore.ts';
import { cloud } from '../state.ts';
import { addToCache, cached, getConversation, remove } from './tables.ts';

test('who asks for a conversation gets it as soon as it comes, however late the service answers', async () => {
  const record = { conversationId: 'c', createdBy: 'bob' };
  const answers: ((value: unknown) => void)[] = [];
  cloud.authGate.resolve();
  cloud.servicesGate.resolve();
  cloud.chatService = {
    getConversation: () => new Promise((resolve) => answers.push(resolve)),
  } as never;
  const store = async () => {};
  useDatastore({ addWZChatData: store, deleteWZChatData: store } as never);
  class Conversation {
    id = 'c';
    isHidden = () => false;
    getUnread = () => false;
    clearNotice = nullFunc;
  }
  Object.assign(roof, { FerrunChatContent: Conversation, WZ_CHAT_VIEW: { removeBinding: nullFunc } });

  const first = getConversation('c');
  await vi.waitFor(() => expect(answers).toHaveLength(1));
  addToCache(record);
  expect(await first).toBe(cached('c'));

  // The late answer is no answer to who asks after the conversation's end.
  remove('c');
  const next = getConversation('c');
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  answers[0]!(record);
  answers[1]!(record);
  expect(await next).toBe(cached('c'));
  expect(await next).toBeInstanceOf(Conversation);
});
