// Roles in a channel, and standings.
export const CHANNEL_OWNER = 'BOARD_OWNER';
export const CHANNEL_EDITOR = 'BOARD_READ_WRITE';
export const CHANNEL_READ_ONLY = 'BOARD_READ_ONLY';
export const CHANNEL_MEMBER = 'BOARD_MEMBER';
export const CHANNEL_INVITED = 'BOARD_INVITED';
/** The editor's word for somebody who is about to be invited. */
export const NEW_INVITE = 'NOT_INVITED';

// The model's message, and its types.
export const CHANGE_MESSAGE = 'davava-change' as const;
export const ENABLED_STATE_CHANGE = 'davava-enabled-change' as const;
export const CHANNEL_UPDATED = 'davava-channel-updated' as const;
export const DELETE_CHANNEL = 'delete-channel' as const;
export const NEW_BINDER = 'new-binder' as const;
export const NEW_CATEGORY = 'new-category' as const;
export const RENAME_CATEGORY = 'rename-category' as const;
export const DELETE_CATEGORY = 'delete-category' as const;
export const ASSIGN_CHANNEL_TO_CATEGORY = 'assign-channel-to-category' as const;
export const NOTIFICATION = 'davava-notification';
export const NEW_MEET = NOTIFICATION;
export const MEET_INVITE = 'davava-invite';

// What pages are opened for.
export const NEW_CHANNEL = 'new-channel';
export const EDIT_CHANNEL = 'edit-channel';
export const EDIT_CATEGORY = 'edit-category';
export const SHOW_CATEGORY_CHANNELS = 'show-category-channels';
/** The main view has hidden the channel's page. */
export const CLOSE_CHANNEL = 'close-channel' as const;

export const FEED_POST = 'post';
export const FEED_INVITE = 'invite';
export const FEED_ADD = 'add';
export const FEED_CREATE = 'create';
export const FEED_UPDATE = 'update';
export const FEED_REMOVE = 'remove';
export const FEED_CANCEL = 'cancel';

export const DEFAULT_CATEGORY = { name: 'Default', id: 0 } as const;
/** The icon of banners about channels and meets. */
export const LOGO = 'channels';
