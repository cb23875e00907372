import { expect, test, vi } from 'vitest';
import { CHATMODEL } from '../../chat/index.ts';
import { chat } from '../../chat/state.ts';
import { readConversation } from '../../cloud/conversations/records.ts';
import { conversations } from '../../cloud/conversations/tables.ts';
import * as visibility from '../../cloud/conversations/visibility.ts';
import { Deferred } from '../../core/deferred.ts';
import { Locale } from '../../core/locale.ts';
import * as deletion from '../../widgets/dialogs/confirm-delete.ts';
import { asOfNow } from '../base.ts';
import { ChatContent } from './chat-content.ts';
import { FerrunChatContent } from './cloud/ferrun-chat-content.ts';
import * as questions from './cloud/questions.ts';

vi.mock('./cloud/questions.ts', { spy: true });
vi.mock('../../widgets/dialogs/confirm-delete.ts', { spy: true });
vi.mock('../../cloud/conversations/visibility.ts', { spy: true });

const inCloud = () => new FerrunChatContent(readConversation({ conversationId: '1' })!);
const onServer = () => new ChatContent({ convId: 1 });

test.each([
  ['is hidden', inCloud, false],
  ['is deleted', onServer, false],
  ['stays in the cloud, as somebody writes during the question', inCloud, true],
  ['stays on the server, as somebody writes during the question', onServer, true],
])('a chat that the user removes from its row’s menu %s', async (_, make, hasNews) => {
  Object.assign(Locale, { S: {} });
  const content = make();
  if (content instanceof ChatContent) chat.summaryCache.set(1, content);
  else conversations.set('1', content);
  const answer = new Deferred<boolean>();
  vi.mocked(questions.confirmHide).mockReturnValue(answer.promise);
  vi.mocked(deletion.confirmDelete).mockReturnValue(answer.promise);
  vi.mocked(visibility.hideConversations).mockResolvedValue(true);
  vi.spyOn(CHATMODEL, 'deleteConversation').mockResolvedValue();

  const done = new Deferred();
  void asOfNow(content).deleteChat(done);
  if (hasNews) Object.assign(content, { unread: true, lastChatMessage: { getTime: () => Date.now() } });
  answer.resolve(true);
  const isGone = done.promise.then(
    () => true,
    () => false,
  );
  expect(await isGone).toBe(!hasNews);
});
