import type { HourCycle } from '../helpers/dates.ts';

export interface HeaderButton {
  id: string;
  tooltip: string;
  iconName: string;
  /** A picture file, drawn in place of the named icon. */
  fileSrc?: string;
  /** The picture keeps its own colours. */
  customColors?: boolean;
  disabled?: boolean;
}

export interface UserReplacement {
  displayName?: string;
  email?: string;
  avatar?: string;
}

type Switch =
  | 'autoAcceptInvite'
  | 'autoJoinStream'
  | 'disableDragDrop'
  | 'disableImageAttachmentRender'
  | 'disablePasteFile'
  | 'disableSpellcheck'
  | 'disableTextArea'
  | 'enableDebugLogs'
  | 'enableIndexDb'
  | 'enableOfflineSending'
  | 'enableTwemoji'
  | 'focusOnLoad'
  | 'fullScreenInChat'
  | 'headerShowBackButton'
  | 'headerShowSearch'
  | 'hideAddFiles'
  | 'hideCommands'
  | 'hideEmojis'
  | 'hideMentions'
  | 'hideMessageOptions'
  | 'hideMessageOptionsDownload'
  | 'hideMessageOptionsInfo'
  | 'hideMessageOptionsPreviewPdf'
  | 'hideMessageOptionsReaction'
  | 'hideMessageOptionsReply'
  | 'hideNoConversationIdError'
  | 'hideReadIndicators'
  | 'hideShareAudio'
  | 'hideShareLocation'
  | 'hideTranslatedBody'
  | 'ignoreLocale'
  | 'indexDbAddNewConversations'
  | 'logMessageEvents'
  | 'onlyLoadFromDb'
  | 'reverseMentionSearchNames'
  | 'reverseNames'
  | 'saveInput'
  | 'showCharCounter'
  | 'showDisconnectedHostError'
  | 'showExitSearchButton'
  | 'showGoToAiSuggestions'
  | 'showHeader'
  | 'showHostErrors'
  | 'showMessageOptionsDelete'
  | 'showMessageOptionsEdit'
  | 'showMessageOptionsSelect'
  | 'showNamePointer'
  | 'showOfflineHostError'
  | 'showShareVideo'
  | 'smsMode'
  | 'useDocumentFocusForUnread'
  | 'useNicknames';

/** Older names of `hideAddFiles`, `hideShareAudio` and `hideShareLocation`. */
type OlderSwitch = 'hideActionsAddFiles' | 'hideActionsShareAudio' | 'hideActionsShareLocation';

/** How the host wants the conversation element. It changes a key by assigning a new record. */
export interface ChatViewConfig extends Partial<Record<Switch | OlderSwitch, boolean>> {
  /** What is shown for users, by their ids; null shows the user as unknown. */
  userReplacements?: Record<string, UserReplacement | null>;
  maxInputCharacters?: number;
  /** Milliseconds, like the next two. */
  maxRecordingTime?: number;
  dialogVisibleTimeout?: number;
  translationDelay?: number;
  getMessagePageSize?: number;
  /** The most members that are loaded. Of a larger conversation only their number is kept. */
  maxParticipantLoad?: number;
  /** How many of the host's newest conversations are kept in step in the cache. */
  indexDbConversationListMax?: number;
  /** How many conversations the cache holds. */
  indexDbConversationLimit?: number;
  hiddenCommands?: string[];
  /** Regular expressions for a file's media type. */
  allowedFileTypes?: string[];
  blockedFileTypes?: string[];
  /** The lookup codes of the platform's messages that are shown. */
  allowedPlatformSystemMessages?: string[];
  /** The first load shows the list around this message, and clears the key. */
  snapshotMessageOnLoad?: string | null;
  /** The clock for all times. Without it, the locale decides. */
  hourCycle?: HourCycle;
  headerTitle?: string;
  headerButtons?: HeaderButton[];
  /** Pixels, like the next two. */
  headerFontSize?: number | string;
  headerHeight?: number | string;
  headerIconSize?: number | string;
}
