import type { PresenceRecord } from '../presence/record.ts';
import type { ContactLite } from '../store/contacts/types.ts';
import type { Icon } from '../widgets/icon.ts';

export type { ContextAction } from '../widgets/menus/context-menu.ts';
export type { SwipeAction } from '../widgets/swiping/swipe-gesture.ts';

/** Whom an item can stand for: a colleague, somebody from the device's address book, or from another company. */
export interface Person extends Omit<ContactLite, 'departmentName'> {
  isExternal?: boolean;
  /** The number of somebody who has only this one. */
  phonenumber?: string;
  /** Whether they can't be chosen from the list. */
  disabled?: boolean;
}

/** Somebody's presence, as the document event "vorlpresence" brings it. */
export type PresenceEvent = Event & { readonly vorlpresence: PresenceRecord };

/** A round button that an item offers at once. */
export interface QuickLaunchOption {
  name: string;
  fn: () => void;
  icon: Icon;
  greyedOut: boolean;
  /** Whether the person is on the phone. */
  inCall?: boolean;
  tooltipText: string;
  /** What the button does, and the kind of the item that offers it, as usage metrics call them. */
  optionType: string;
  spawnedBy: string;
}

/** A line of a search result. */
export interface SearchLine {
  text: string;
  /** Places from 0 to the text's length. They divide it into stretches, of which every second one was found. */
  highlightIndexArray: readonly number[];
}

/** How an item's button looks right after a tap. */
export interface ButtonDisplayInformation {
  enabled: boolean;
  text: string;
  /** Stands in place of the text. */
  spinner: boolean;
  /** The work that the tap has begun. */
  promise?: Promise<unknown>;
}

/** A photo, with the address that it came from; the address of a picture; or one that is still on its way. */
export type ItemImage = { dataUrl: string; nextImageUrl: string } | { spinner: true } | string | null;

/** How an item was chosen, or why its actions are asked for. Lists and contents add what their actions need. */
export interface SelectInfo {
  /** The element from which the page opens. */
  origin?: { el: HTMLElement | null };
  /** The item was found by a search. */
  search?: boolean;
  /** The item may not be edited. */
  disabled?: boolean;
  /** Chats run on the cloud platform. */
  ferrun?: boolean;
  /** The page comes in place of all others. */
  flushSubPageStack?: boolean;
  keepSearchAllOpen?: boolean;
  [field: string]: unknown;
}

/** Where a row stands. In a picker it is only there to be chosen; for a chat, or as a shortcut, not everybody can be. */
type RowPlace = 'contactList' | 'groupMemberList' | 'search' | 'select' | 'chatSelect' | 'shortcutSelect';

/** What is said about an item's place when it is made. Containers ignore what isn't meant for them. */
export interface ItemOptions {
  // Rows.
  standsIn?: RowPlace | undefined;
  /** The user may not change the group. */
  isAdminCreatedGroup?: boolean;

  /** A message that somebody else wrote. */
  incoming?: boolean;

  /** A category's row: in the drawer, or in the editor. */
  listType?: 'categoryList' | 'newCategory';

  // Those who take part in a channel or a meeting.
  /** The names of the roles, and of the standings where those say more. */
  typeMap?: Readonly<Record<string, string>>;
  statusMap?: Readonly<Record<string, string>>;
  /** Whether the channel exists already, and the user's own entry in it. */
  editMode?: boolean;
  userChannelObj?: { type?: string } | undefined;
  deleteContactCallback?(participant: unknown): void;

  // Tiles.
  inEditMode?: () => boolean;
  /** The element in which the round buttons lie. */
  shortcutContainer?: HTMLElement;
  /** False for what the administrator has locked. */
  shortcutEditable?: boolean;

  // Calls.
  obeyNameOrderingSetting?: boolean;
}
