import { CHATMODEL } from '../../../chat/index.ts';
import { Locale } from '../../../core/locale.ts';
import type { ChatSource } from './conversation-list.ts';

/** The conversations that run over the company's server. */
export const serverChats: ChatSource = {
  key: 'chat',
  isCloud: false,
  load: async () => Object.values(await CHATMODEL.getConversationsSummary()),
  isComplete: () => CHATMODEL.getRegistered(),
  isActive: ({ id }) => id === CHATMODEL.getActiveConvId(),
  find: (people, isGroup) => CHATMODEL.findConversationByParticipants(people, isGroup),
  removal: () => ({ label: Locale.S.Delete, icon: 'delete' }),
  question: ({ length }) => (length > 1 ? Locale.S.DeleteChats : Locale.S.DeleteChat),
  remove: (chats) => CHATMODEL.deleteConversations(chats.flatMap(({ id }) => id ?? [])),
};
