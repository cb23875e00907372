/** The types of the bus's "ferrun" messages, and the other words that the rest of the app compares with. */
export const constants = {
  CHANGE_MESSAGE: 'ferrun',
  SYNC_COMPLETED: 'syncdone',
  CHAT_CLOSED: 'closed',
  CHATS_CLOSED: 'chats_closed',
  CHAT_CREATED: 'chat_conv_created',
  /** The service has made a conversation whose page was already open. */
  CONVERSATION_MADE: 'conversationMade',
  CHAT_PARTICIPANT_UPDATED: 'partsupdated',
  CHATS_READ_CHANGED: 'chatsRead',
  CHAT_MESSAGE: 'msg',
  CHAT_MESSAGE_UPDATED: 'chatUpdated',
  CONVERSATION_CHANGED: 'conversationChanged',
  STREAM_NAME_CHANGED: 'streamNameChanged',

  // Shared with the chat of the company's server.
  TYPING: 'typing',
  IDLE: 'IDLE',
  CHAT_CLEARED: 'chat_conv_cleared',
  CHAT_START: 'chatstart',
  CHAT_JOINED: 'joined',
  CHAT_LEFT: 'left',
  CHAT_INDICATOR: 'indic',
  CHAT_SET_ORIG_ROOM: 'chatsetuiroomid',
  CHAT_ROOM_REMOVED: 'chatsetuiroomremoved',
  CHAT_MESSAGE_STATUS: 'chatMessageStatus',
  CHAT_PARTICIPANT_UNAVAILABLE: 'Participant unavailable',
  CHAT_MESSAGE_DELETED: 'chatDeleted',
  CHAT_MESSAGE_REPLY: 'chatReply',

  /** A bus message of its own: chat has moved to the cloud, or away from it. */
  ENABLED_STATE_CHANGED: 'FerrunEnabledChanged',
  /** The rejection when somebody has no account on the cloud platform. The user has been told. */
  NOT_PROVISIONED: 'Not provisioned for Ferrun',
  CONVERSATION_SETTINGS_KEY: 'ferrunConversationSettings',
  /** The setting by which conversations are hidden without a question. */
  DO_NOT_SHOW_WZPOPUP_FLAG: 'doNotShowWZPopupFlag',

  CONV_MUTE_ENABLED: false,
  STREAMS_MUTE_ENABLED: false,
  MAX_PARTICIPANTS_FOR_REQUEST: 100,
  MAX_PARTICIPANTS_IN_EMBEDDED: 10,
  supportedBrowsers: ['chrome', 'safari', 'edge', 'firefox'] as readonly string[],
} as const;

/** Marks the model's lines in the log. */
export const TAG = 'Ferrun';

export const SYSTEM_MESSAGE = 'application/vnd.vorlund.system-message';
export const ACTION_CARD = 'application/vnd.vorlund.action-card';
