import type { ChatViewConfig } from '../../../../../libs/ferrun-chat/records/config.ts';
import type { Unsent } from '../../../../server/leaving.ts';

// The chat library's two elements, as far as the app drives them. Of the library it takes only types.

export interface FileRequest {
  conversationId: string;
  attachmentId: string;
  name?: string;
}

export interface ChatElement extends HTMLElement {
  locale: string;
  /** A change in place isn't seen. */
  config: ChatViewConfig;
  conversationId?: string;
  hostOffline: boolean;
  /** These act on every assignment. */
  reloadConversationInput: true;
  scrollToBottomInput: true;
  clearUnreadMessagesInput: true;
  focusTextAreaInput: true;
  resubscribeChatSubscriptionsInput: boolean;
  handleDbConversationListInput: readonly unknown[];
  handleMessageNotificationPayload: unknown;
  /** Without its library, the element is an empty one. */
  endCaptures?(): void;
  pausePlaying?(): void;
  /** Stores what stands in the composer, which otherwise happens when the user leaves it. */
  saveTextInput?(): void;
  /** Of all conversations, what the cloud doesn't have yet. */
  unsent?(): Promise<Unsent>;
  dropUnsent?(): void;
  /** What was written before the service had the conversation belongs to it now. */
  conversationMade?(newId: string, conversationId: string): void;
  /** Files and recordings that would go with the page. */
  holdsFiles?(): boolean;
  /** Takes the line above the new messages away. */
  endNews?(): void;
}

export interface InfoAction {
  title: string;
  key: string;
  color: string;
}

export interface InfoElement extends HTMLElement {
  /** Every assignment loads it anew. */
  conversationId: string;
  getParticipantsFromChatComponent: boolean;
  about: readonly { title: string; description: string }[];
  buttons: readonly { type: string; title: string; imgSrc: string }[];
  actions: readonly InfoAction[];
}

/** By the name of an event, what is done with it. */
export type Handlers = Record<string, (event: CustomEvent) => unknown>;
