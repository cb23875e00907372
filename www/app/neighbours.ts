import type { NetworkState } from './core/application/app.ts';
import type { Deferred } from './core/deferred.ts';
import type { View } from './core/view.ts';
import type { ContactFull } from './store/contactTypes.ts';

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

/** How the server reads the user's calendar. */
export interface CalendarCredentials {
  calserverType?: 'Google' | 'MSExchange';
  googleCalendarId?: string;
  primaryEmailAddr?: string;
  credValid?: boolean;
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
    /** What developers switched on for this page, by name. */
    devFeatures?: readonly string[];
    /** The account's identity on the cloud platform. */
    getFerrunGuid(): string | undefined;
    /** Asks the server. */
    getServerVersion(): Promise<string>;
    getAccountInfo(force: boolean): Promise<unknown>;
    updateCalStatusSettings(settings: unknown): Promise<unknown>;
    isBasicUser(): boolean;
    isPspEnabled(): boolean;
    isTelephonyOnlyMode(): boolean;
    /** The devices that ring for the user now. */
    getInboundDestinations(): readonly { number: string }[];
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
    isUsingWebPSP(): boolean;
    getCurrentAccountSettings(): Record<string, unknown> | undefined;
    /** Takes the account from the settings. */
    configure(apply: boolean): void;
    restartPSP(): Promise<unknown>;
    /** Gives up this device's registration. */
    releaseClaim(): unknown;
    factoryReset(): void;
    readonly PSP_Uninitialized: number;
    getStackState(): number;
    shutdown(full: boolean): Promise<unknown>;
  } | null;
  Ferrun: {
    getIsEnabled(): boolean;
    deleteComponentCacheDB(): void;
    is_clientoffline(): boolean;
  } | null;
  WSP: {
    readonly WSP_Success: number;
    onStart(): void;
    getStatus(): number;
    modifyPassword(password: string): void;
    sendDisconnectSession(): void;
    reset(): void;
    /** Closes the link as when the app goes to the background. */
    closeWSPConnectionPush(): void;
    /** Has the server write down what it knows, for whoever reads the diagnostics. */
    sendMessageForDebugTrace(): void;
  } | null;
  MODEL: {
    /** Logs in to the web socket. */
    connectToWSP(password: string): unknown;
  } | null;
  PHONE: {
    /** The destination through which the user calls. */
    callUsingDest(): { number: string; clIsInboundActive?: boolean } | null;
    /** The softphone's calls run through Android's own call list. */
    isUsingConnectionService: boolean;
  } | null;
  CALLS: { currentCalls: readonly { pspCall?: unknown; state: number }[] } | null;
  /** The softphone's native part. */
  PSP_PLUGIN: {
    handleSipWakeUpPushEvent(): void;
    /** Settles once the stack runs. */
    handleCallPushEvent(): Promise<unknown>;
  } | null;
  IMAGE_CACHE: {
    setCachedImageFromHash(name: string, dataUrl: string): unknown;
    /** A data URL; empty when there is none. */
    getCachedImage(address: string): Promise<string>;
  } | null;
  CONTACTS: { getImageUrl(contact: ContactFull): string } | null;
  COMMS: {
    setPassword(user: string, password: string): void;
    /** Rejects with whether there is a network at all. */
    checkServerConnection(retries: number, keepProbing: boolean, waitForNetwork: boolean): Promise<unknown>;
  } | null;
  SERVICES: {
    getAccountInfo(): Promise<{ result?: { userProfileId?: unknown } }>;
    getAdminSettings(): Promise<Record<string, unknown> | undefined>;
    editAccountCredential(
      password: string,
      user: string,
      currentPassword: string,
    ): Promise<{ result?: { password?: unknown } }>;
    resetPassword(password: string, user: string, token: string, enterprise: string): Promise<unknown>;
    getPasswordStrength(user?: string, token?: string): Promise<unknown>;
    addDestination(...values: unknown[]): Promise<unknown>;
    editDestinations(destination: unknown): Promise<unknown>;
    removeDestination(id: unknown): Promise<unknown>;
    setCtiDeviceLabel(label: unknown): Promise<unknown>;
  } | null;
  DEPLOYU: { openUpdatePasswordDialog(): void } | null;
  WZAUTHMODEL: {
    /** -1 without a refresh token, 1 after a failed or too old refresh, else 0. */
    didTokenRefreshFail(): number;
    /** After a refused request has led to a new token, seconds in which no other does. */
    readonly COMMS401_IGNORE_DUR: number;
    /** Makes the new token the account's password. */
    refreshWzAuthToken(force: boolean): Promise<unknown>;
    logoutUser(): Promise<unknown>;
  } | null;
  PUSH_HANDLER: {
    unregisterPush(logout: boolean): Promise<unknown>;
    registerPspToPush(on: boolean): void;
  } | null;
  STATUS: {
    getCalCredentials(): CalendarCredentials | undefined;
    updateCalFeatureAccess(access: Record<string, unknown>): void;
    getCurrentStatus(): { imStatus?: string } | undefined;
  } | null;
  CALLTHROUGH_HANDLER: { onStart(enabled: boolean): void } | null;
  DialogUtils: {
    showToast(message: string, title?: string, tone?: string | null, onClose?: () => void): unknown;
    autoDismissToast(message: string): unknown;
    twoButtonToast(
      message: string,
      title: string,
      first: string,
      second: string,
      onFirst: () => void,
      onSecond: () => void,
    ): unknown;
  } | null;
  Header: { setHeader(view: View, title: string, options: HeaderOptions): ViewHeader } | null;
  /** An on/off switch: container, change handler, classes, label when on, label when off, options. */
  Toggle: (new (...values: unknown[]) => { setCheck(on: boolean): void }) | null;
  /** Starts the client anew, with a notice to the user when there is a message. */
  restart: ((message?: string, title?: string) => void) | null;
  /** The server has refused the stored credentials: starts the client anew, to ask for others. */
  onAuthFail: (() => void) | null;
  /** Hears of each change of the network. */
  onNetworkStateChange: ((state: NetworkState) => void) | null;
  /** For a moment, coming to the front is no reason to ask the server for news. */
  withholdSync: (() => void) | null;
  /** Starts it anew with an empty local store, or keeps the data. */
  cleanAndRestart: ((keepData: boolean) => void) | null;
  /** Sizes and places of the desktop's call window. */
  TO_WINDOW_RESOLUTION: Readonly<Record<string, unknown>> | null;
  CALL_UI: { getPrimaryCall(): unknown; showCallViews(): boolean } | null;
  MEET_MODEL: { getActiveMeet(): unknown; isActiveMeet(): boolean } | null;
  MAINMENU: { onKeyboardShowing(showing: boolean, inCall?: boolean): void } | null;
}

export const neighbours: Neighbours = {
  USER: null,
  ContactHelper: null,
  PSP: null,
  Ferrun: null,
  WSP: null,
  MODEL: null,
  PHONE: null,
  CALLS: null,
  PSP_PLUGIN: null,
  IMAGE_CACHE: null,
  CONTACTS: null,
  COMMS: null,
  SERVICES: null,
  DEPLOYU: null,
  WZAUTHMODEL: null,
  PUSH_HANDLER: null,
  STATUS: null,
  CALLTHROUGH_HANDLER: null,
  DialogUtils: null,
  Header: null,
  Toggle: null,
  restart: null,
  onAuthFail: null,
  onNetworkStateChange: null,
  withholdSync: null,
  cleanAndRestart: null,
  TO_WINDOW_RESOLUTION: null,
  CALL_UI: null,
  MEET_MODEL: null,
  MAINMENU: null,
};
