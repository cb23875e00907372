/** The kinds of stored messages and of the bus's "chatsmodel" messages, and the words of the chat service. */
export const constants = {
  TYPING: 'TYPING',
  IDLE: 'IDLE',
  CHANGE_MESSAGE: 'chatsmodel',
  CHAT_CLOSED: 'closed',
  CHAT_CREATED: 'chat_conv_created',
  CHAT_PARTICIPANT_UPDATED: 'partsupdated',
  CHAT_CLEARED: 'chat_conv_cleared',
  CHAT_START: 'chatstart',
  CHAT_MESSAGE: 'msg',
  CHAT_JOINED: 'joined',
  CHAT_LEFT: 'left',
  CHAT_INDICATOR: 'indic',
  CHATS_READ_CHANGED: 'chatsRead',
  CHAT_SET_ORIG_ROOM: 'chatsetuiroomid',
  CHAT_ROOM_REMOVED: 'chatsetuiroomremoved',
  CHAT_MESSAGE_STATUS: 'chatMessageStatus',
  CHAT_REGISTERED_CHANGED: 'registrationChanged',
  CHAT_PARTICIPANT_UNAVAILABLE: 'Participant unavailable',
  /** Characters of one text, line breaks aside. */
  MAXLENGTH: 650,
} as const;

/** Marks the model's lines in the log. */
export const TAG = 'chatModel';
