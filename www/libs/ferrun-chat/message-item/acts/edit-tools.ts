import type { ItemSettings, ItemView } from '../view.ts';

/** An open edit box, as the tools that help with writing see it. */
export interface EditBox {
  /** The editable element. `outgoingText` reads it. */
  readonly element: HTMLElement;
  readonly settings: ItemSettings;
  readonly participants: ItemView['participants'];
  /** Aborted when the box closes. */
  readonly signal: AbortSignal;
  /** Whether so many more characters fit. When they don't, the user has been told. */
  hasRoomFor(length: number): boolean;
  /** After the tools have changed their own look or the box's text. */
  redraw(): void;
}

export interface EditTools {
  /** Sees each key before the box does. True keeps Enter from saving and Escape from cancelling. */
  takesKey(event: KeyboardEvent): boolean;
  /** Drawn before the box. */
  mentionList(): unknown;
  /** Drawn at the box's end, with its picker. */
  emojiButton(): unknown;
}

/** Where the composer lends its mention list, emoji picker and emoticons to the edit box. */
export const editTools: { attach?: (box: EditBox) => EditTools } = {};
