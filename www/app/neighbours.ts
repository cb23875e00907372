import type { Deferred } from './core/deferred.ts';
import type { View } from './core/view.ts';

export interface HeaderOptions {
  /** Leaves out the element for the view's content. */
  noContainer?: boolean;
  [option: string]: unknown;
}

/** A view's standard header, and the element that takes the view's content. */
export interface ViewHeader {
  mainDiv: HTMLElement;
  headerDiv?: HTMLElement;
  header?: unknown;
  container: HTMLElement;
}

/**
 * Subsystems that the app does not carry yet, each with the members that today's code asks it for.
 * A null one is an absent facility, and callers take that path. When a subsystem arrives, its own import
 * takes the place of its line here.
 */
export interface Neighbours {
  USER: {
    account?: { pbxType?: string; [field: string]: unknown };
    /** The user's own contact, once known. */
    contact?: { firstName?: string; lastName?: string };
    /** Settles when the emergency location component has loaded. */
    raybaumScriptLoaded?: Deferred;
    getUserLogin(): string;
    /** Asks the server. */
    getServerVersion(): Promise<string>;
    isBasicUser(): boolean;
    isPspEnabled(): boolean;
    isTelephonyOnlyMode(): boolean;
  } | null;
  STORAGE: {
    /** The release that the server had when it was last asked; none before the first time. */
    getServerVersion(): Promise<string | undefined>;
  } | null;
  ContactHelper: {
    /** Phone numbers, without formatting, that their owners have not published. */
    unpublishedNumbers(): readonly string[];
    removeFormattingFromPhoneNumbers(text: string): string;
  } | null;
  PSP: {
    supported(): boolean;
    isPspOn(): boolean;
    isVideoSupported(): boolean;
    shutdown(full: boolean): Promise<unknown>;
  } | null;
  Ferrun: { getIsEnabled(): boolean } | null;
  WSP: { readonly WSP_Success: number; getStatus(): number } | null;
  SERVICES: { getAccountInfo(): Promise<{ result?: { userProfileId?: unknown } }> } | null;
  /** The administrator's settings of the account. */
  ADMIN_SETTINGS: { fetchAdminSettings(keepTelephonyMode: boolean): Promise<unknown> } | null;
  DialogUtils: {
    showToast(message: string, title?: string): unknown;
    autoDismissToast(message: string): unknown;
  } | null;
  Header: { setHeader(view: View, title: string, options: HeaderOptions): ViewHeader } | null;
  /** An on/off switch: container, change handler, classes, label when on, label when off, options. */
  Toggle: (new (...values: unknown[]) => { setCheck(on: boolean): void }) | null;
  /** Sizes and places of the desktop's call window. */
  TO_WINDOW_RESOLUTION: Readonly<Record<string, unknown>> | null;
  CALL_UI: { getPrimaryCall(): unknown; showCallViews(): boolean } | null;
  MEET_MODEL: { getActiveMeet(): unknown; isActiveMeet(): boolean } | null;
  MAINMENU: { onKeyboardShowing(showing: boolean, inCall?: boolean): void } | null;
}

export const neighbours: Neighbours = {
  USER: null,
  STORAGE: null,
  ContactHelper: null,
  PSP: null,
  Ferrun: null,
  WSP: null,
  SERVICES: null,
  ADMIN_SETTINGS: null,
  DialogUtils: null,
  Header: null,
  Toggle: null,
  TO_WINDOW_RESOLUTION: null,
  CALL_UI: null,
  MEET_MODEL: null,
  MAINMENU: null,
};
