// What a message item and the conversation view know of each other. The view draws, for each record,
//   <chat-item id=${messageId} .item=${record} .isContinuation=${…} .settings=${settings} .view=${view}>
// and calls the element's `parseMessage()` when the record's content changed in place, `detectChanges()` when only
// its state, read marks or reactions did. A dialog draws <chat-item .item .settings previewMode> without a view.
import type { ChatViewConfig } from '../records/config.ts';
import type { Cite, Message } from '../records/message.ts';
import type { ChatErrorReport } from '../services/log.ts';
import type { ReactionMap } from './reactions.ts';

export interface FileRequest {
  conversationId: string;
  attachmentId: string;
  name: string | undefined;
}

/** The settings of all items in a list. A new record redraws them all, so the view keeps it while nothing changed. */
export interface ItemSettings {
  config?: ChatViewConfig | undefined;
  dateTimeLocale?: string;
  selectMessagesMode?: boolean;
  isSnapshot?: boolean;
  isSearch?: boolean;
  isOffline?: boolean;
  isRecording?: boolean;
  textAreaDisabled?: boolean;
  noReadIndicators?: boolean;
  /** In bytes: a larger picture waits for a press. */
  maxImageSize?: number;
  downloadAttachmentOverride?: ((file: FileRequest) => unknown) | undefined;
  fullScreenPdfOverride?: ((file: FileRequest) => unknown) | undefined;
}

export interface FullScreenFile {
  source: string;
  name: string | undefined;
  /** The attachment's id; undefined for a linked file. */
  id: string | undefined;
  item: Message;
}

/** Outputs of the chat element that items raise, each with its detail. They are dispatched at once. */
export interface ItemOutputs {
  onAnalyticEvent: { eventName: string; attributes: object };
  onWindowOpen: string;
  onActionCardOpenLink: CustomEvent<{ url: string }>;
  onActionCardEvent: unknown;
  onGoToAiSuggestionsMessage: string;
  onNameClick: string;
  onAvatarMouseEnter: { userId: string; mouseEvent: MouseEvent };
  onAvatarMouseLeave: { userId: string; mouseEvent: MouseEvent };
  onAvatarContextMenu: { userId: string; mouseEvent: MouseEvent };
  onMessageContextMenu: { userId: string; body: string; mouseEvent: MouseEvent };
}

/** The user's changes to a message. */
export interface Edit {
  /** The message's id; before the service has stored it, what `sendOf` gives, as the id will change. */
  send: string;
  text: string;
}

export interface ItemView {
  /** The list's scroll container. The view keeps its place when an item grows: items never scroll it. */
  readonly maincontent: HTMLElement | undefined;
  readonly participants: readonly { userId: string; lastReadMessageDate?: string | undefined }[];
  /** The conversation's reactions, made anew with each reset. The view applies live changes, and redraws the items. */
  readonly reactions: ReactionMap;

  emit<Name extends keyof ItemOutputs>(name: Name, detail: ItemOutputs[Name]): void;
  /** Called when an item has hidden or shown itself, and the line above it goes or comes with it. */
  redraw(): void;
  messageError(report: ChatErrorReport): void;
  showWarning(text: string): void;
  sendLocalError(text: string): void;

  goToMessage(target: { messageId: string; forceSearch: boolean; errorMessage?: string }): unknown;
  fullScreenImage(file: FullScreenFile): void;
  fullScreenPdf(file: FullScreenFile): void;

  /** The message that is being edited, or was when the user left the conversation to which they return. */
  edit: Edit | undefined;
  /** Keeps the changes to a message for the user's return to its conversation. */
  keepEdit(conversationId: string, edit: Edit): void;
  focusComposer(): void;
  /** Shows the cite above the composer. */
  quotedMessageChange(cite: Cite): void;
  /** Sends a card's text, which may be a command, and leaves the composer alone. Rejects when the send fails. */
  sendFromCard(text: string, cite?: Cite): Promise<unknown>;
  /** Sends the user's position at once. Rejects, after its banner, when there is none. */
  shareLocation(): Promise<unknown>;
  retrySend(message: Message): unknown;
  deletePendingSend(message: Message): unknown;

  activateSelectMessagesMode(on: true): void;
  onSelectRemoveMessage(isSelected: boolean, message: Message): void;
}
