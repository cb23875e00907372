import { CHATMODEL } from '../../chat/index.ts';
import { startChat } from '../../chat/open-chat.ts';
import { cached } from '../../cloud/conversations/tables.ts';
import type { Deferred } from '../../core/deferred.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { reportException } from '../../core/namespace.ts';
import { isAdhocConfEnabled, isMeetingAppActivated } from '../../server/user/rights.ts';
import { CONTACTS } from '../../store/contacts/index.ts';
import type { ContactLite } from '../../store/contacts/types.ts';
import { confirmDelete } from '../../widgets/dialogs/confirm-delete.ts';
import { findChatRow, openAdhocDialog } from '../person/person-actions.ts';
import type { SelectInfo } from '../records.ts';
import type { ChatContent } from './chat-content.ts';
import type { ConversationContent } from './conversation-content.ts';

/** Opens a conversation. One that a search has found opens from the row that the page has for it. */
export async function openConversation(
  self: ConversationContent,
  info: SelectInfo,
  search: boolean,
): Promise<void> {
  const { id: convId, isFerrun: ferrun } = self;
  const options = { ...info, ferrun, isStream: self.getIsStream() };
  if (search && self.person) await findChatRow(self.person, options);
  const people = 'participants' in self ? (self as ChatContent).participants : null;
  await startChat(people, { ...options, convId, showHistory: true });
}

export function offersMeetingWith(contacts: readonly ContactLite[]): boolean {
  const isOffered = !isMeetingAppActivated() && isAdhocConfEnabled();
  return isOffered && CONTACTS.anyoneHasPrimEmail(contacts);
}

export function startMeetingWith(contacts: readonly ContactLite[]): void {
  openAdhocDialog(contacts, { adhocCheckpoint: 'AdhocStartedFromChat' });
}

/**
 * Whether the chat may go, by the answer to a question that the user is being asked. What comes meanwhile keeps it. A
 * row's menu acts on a copy of the chat, which hears of nothing new.
 */
export async function mayGo(self: ConversationContent, answer: Promise<boolean>): Promise<boolean> {
  const { id, isFerrun, lastChatActivity } = self;
  if (!(await answer)) return false;
  const current = isFerrun ? cached(String(id)) : CHATMODEL.getSummary(Number(id));
  return !current?.hasNewsSince(lastChatActivity);
}

export function deleteChat(self: ChatContent, done?: Deferred): void {
  const remove = async () => {
    if (!(await mayGo(self, confirmDelete(Locale.S.DeleteChat))))
      return done?.reject(new Error('The chat stays'));
    if (self.id) await CHATMODEL.deleteConversation(self.id);
    done?.resolve();
  };
  remove().catch((error: unknown) => {
    reportException(error);
    done?.reject(error);
  });
}

/** Whether people can be added: only while the server takes the user's chats. */
export function canAddParticipants(): boolean {
  return !kivo.app.launchedWithoutServer && CHATMODEL.getRegistered();
}
