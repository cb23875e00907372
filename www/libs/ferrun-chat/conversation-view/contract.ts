import type { Inputs } from '../../elements/bridge.ts';
import type { ItemOutputs } from '../message-item/view.ts';
import type { Message, Participant } from '../records/message.ts';
import type { SubscriptionKind } from '../services/hub/subscriptions.ts';
import type { Resynced } from '../services/list-sync.ts';
import type { ChatLogRecord } from '../services/log.ts';

/** The properties of `ferrun-chat`, in the order in which those that were assigned early are handed over. */
export const inputs = {
  locale: 'state',
  goToMessageInput: 'command',
  findMessageInput: 'command',
  sendTextInput: 'command',
  setTextInput: 'command',
  getTextInput: 'command',
  setCaretInput: 'command',
  clearUnreadMessagesInput: 'command',
  focusTextAreaInput: 'command',
  resubscribeChatSubscriptionsInput: 'command',
  scrollToBottomInput: 'command',
  handleDbConversationInput: 'command',
  handleDbUserConversationInput: 'command',
  handleDbConversationListInput: 'command',
  handleDbUserConversationListInput: 'command',
  reloadConversationInput: 'command',
  handleMessageNotificationPayload: 'command',
  conversationId: 'state',
  previewMode: 'state',
  reloadUser: 'state',
  config: 'state',
  postKeepAlive: 'state',
  theme: 'state',
  customTheme: 'state',
  downloadAttachmentOverride: 'state',
  recordStartOverride: 'state',
  recordEndOverride: 'state',
  fullScreenPdfOverride: 'state',
  sendOverride: 'state',
  makeConversation: 'state',
  isWatched: 'state',
  hostOffline: 'state',
} as const satisfies Inputs;

/** The methods that hosts may call on the element. */
export const methods = [
  'findAttachment',
  'showFileFullScreen',
  'endCaptures',
  'pausePlaying',
  'saveTextInput',
  'unsent',
  'holdsFiles',
  'dropUnsent',
  'conversationMade',
  'endNews',
  'markReadIfSeen',
];

export type CommandName = {
  [Name in keyof typeof inputs]: (typeof inputs)[Name] extends 'command' ? Name : never;
}[keyof typeof inputs];

export type ConversationLoadType = 'Initial' | 'Reconnect' | 'Search' | 'Snapshot' | 'FromOffline';

interface About {
  conversationId: string;
}

/** The events of `ferrun-chat`, each with its detail. */
export interface Outputs extends ItemOutputs {
  /** The conversation is gone, or the user may not see it. */
  onGoHome: void;
  onMessageSendAttempt: Message;
  onMessageSendSuccess: Message;
  onMessageSendFail: Message;
  /**
   * The newest message that could not be sent in a conversation, after any change there. Undefined when all is sent.
   */
  onFailedMessage: About & { message: Message | undefined };
  onConversationLoadStart: About & { loadType: ConversationLoadType };
  onConversationLoadEnd: About;
  onConversationLoadError: About;
  /** A conversation that was shown before the service had it has its lasting id now. */
  onConversationMade: About & { newId: string };
  onConversationFirstFetch: About & { recentMessage: Message | null };
  onInitalizationError: SubscriptionKind;
  /** A host that finds the position itself cancels this event. */
  onShareLocation: CustomEvent;
  onInfoLog: ChatLogRecord;
  onErrorLog: ChatLogRecord;
  onGetText: string;
  onRecordStart: void;
  onRecordEnd: void;
  onHeaderButtonClick: string;
  /** The file's name, like the next two. */
  onUploadStart: string;
  onUploadEnd: string;
  onUploadError: string;
  /** The banner's text, for a host that doesn't show the banner. */
  onFileFail: About & { text: string };
  /** A large conversation only tells the total. */
  onParticipantsChanged: About & { participants?: Participant[]; total: number };
  onGoToLatest: void;
  onUnreadUpdated: About & { lastReadMessageDate: string | undefined };
  onInputSaved: Record<string, { input: string; quote?: unknown }>;
  onMentionClick: string;
  onDbConversationListResynced: Resynced[];
  onSelectMessageMode: boolean;
}
