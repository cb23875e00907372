import { USER } from '../server/user/index.ts';
import { WSP } from '../server/socket/index.ts';
import { qd$ } from '../core/bridge/promises.ts';
import { Locale } from '../core/locale.ts';
import type { Named } from '../core/text/names.ts';
import { DialogUtils } from '../widgets/dialogs/dialog-utils.ts';

/** A person of a conversation: a contact, or the login of someone whose contact isn't known. */
export type Participant = (Named & { id?: string }) | string;

/** The full name, or the short one: the first name, when there is one. */
export function contactName(contact: Participant, short = false): string {
  if (typeof contact === 'string') return contact;
  const { firstName, lastName } = contact;
  return short ? firstName || lastName || '' : `${firstName ?? ''} ${lastName ?? ''}`;
}

/** Who a conversation is with: "Anna Berg", or "Anna, Ben & Carl". The user is left out unless alone. */
export function chatTitle(participants: readonly Participant[]): string {
  const own = USER.contact;
  const others = [...participants];
  if (own) {
    const position = others.findLastIndex((participant) =>
      typeof participant === 'string'
        ? participant === USER.getUserLogin()
        : participant.id === USER.account.contactID,
    );
    if (position >= 0) others.splice(position, 1);
  }
  if (!others.length) return own ? contactName(own) : '';
  if (others.length === 1) return contactName(others[0]!);
  const names = others.map((participant) => contactName(participant, true));
  return `${names.slice(0, -1).join(', ')} & ${names.at(-1)}`;
}

/** A message of the client service server has a type; one of the cloud platform has none. */
export interface ChatMessage {
  _messageType?: string;
  message?: string;
  url?: string;
  body?: string;
}

/** What a message says, as plain text. */
export function chatMessageText(message: ChatMessage): string {
  switch (message._messageType) {
    case undefined:
      return message.body ?? '';
    case 'chatMessage':
    case 'autoReplyChatMessage':
    case 'joined':
    case 'left':
      return message.message ?? '';
    case 'chatstart':
      return '';
    case 'chat_conv_cleared':
      return Locale.S.ChatHistoryCleared;
    case 'chatFileLinkMessage':
      return message.url?.split('/').at(-1) ?? '';
    default:
      return 'Unknown message type';
  }
}

export function chatMessageIsLink(message: Pick<ChatMessage, '_messageType'>): boolean {
  return message._messageType === 'chatFileLinkMessage';
}

/**
 * Resolves when chat can be sent; else tells the user and rejects with false. Cloud chat needs a network only,
 * server chat the web-socket session too.
 */
export async function checkChatAvailable(networkOnly = false): Promise<void> {
  const network = await qd$.getNetworkStatus();
  const loggedIn = WSP.getStatus() === WSP.WSP_Success;
  if (network !== 0 && (networkOnly || loggedIn)) return;
  DialogUtils.showToast(Locale.S.NoChatConnection, Locale.S.ChatError);
  // oxlint-disable-next-line prefer-promise-reject-errors -- hosts know the value
  return Promise.reject(false);
}
