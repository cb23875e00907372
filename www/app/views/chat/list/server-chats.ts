import { CHATMODEL } from '../../../chat/index.ts';
import { Locale } from '../../../core/locale.ts';
import { confirmDelete } from '../../../widgets/dialogs/confirm-delete.ts';
import { chatWords, findsPeople, type ChatSource } from './conversation-list.ts';

/** The conversations that run over the company's server. */
export const serverChats: ChatSource = {
  key: 'chat',
  kind: 'chat',
  words: chatWords,
  finder: findsPeople,
  load: async () => Object.values(await CHATMODEL.getConversationsSummary()),
  isComplete: () => CHATMODEL.getRegistered(),
  isActive: ({ id }) => id === CHATMODEL.getActiveConvId(),
  find: (people, isGroup) => CHATMODEL.findConversationByParticipants(people, isGroup),
  removal: () => ({ label: Locale.S.Delete, icon: 'delete' }),
  confirm: ({ length }) => confirmDelete(length > 1 ? Locale.S.DeleteChats : Locale.S.DeleteChat),
  remove: (chats) => CHATMODEL.deleteConversations(chats.flatMap(({ id }) => (id ? Number(id) : []))),
};
