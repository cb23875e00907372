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

/** One of the user's phones. */
export interface Destination {
  id: number;
  number: string;
  /** As the call server dials it. */
  convertedNumber?: string;
  /** It rings under the user's one number. */
  remoteExtension?: boolean;
  /** The call server's id of the device. */
  clCtiId?: string;
  [field: string]: unknown;
}

/** The account as the server sends it. */
export interface AccountRecord {
  contactID?: string;
  tenant?: string;
  pbxType?: string;
  softPhone?: string;
  userProfileId?: string;
  [field: string]: any;
}

/** Which device rings, and the phones besides it. */
export interface TerminalData {
  activeDevice: string;
  selectedRemoteExtension: string;
  remoteExtensionList?: string[] | null;
}

export interface UserStatus {
  imStatus?: string;
  selectedRemoteExtension?: string | undefined;
  /** The remote extension is one that the user added. */
  userDefinedRE?: boolean;
}

/** Takes the content of a server's notification. */
type Notified = (message: any) => unknown;

/**
 * Subsystems that the app does not carry yet, each with the members that today's code asks it for.
 * A null one is an absent facility, and callers take that path. When a subsystem arrives, its own import
 * takes the place of its line here.
 */
export interface Neighbours {
  USER: {
    account?: AccountRecord;
    /** The user's own contact, once known. */
    contact?: { id?: string; firstName?: string; lastName?: string };
    /** Settles when the emergency location component has loaded. */
    raybaumScriptLoaded?: Deferred;
    getUserLogin(): string;
    /** What developers switched on for this page, by name. */
    devFeatures?: readonly string[];
    /** The account's identity on the cloud platform. */
    getFerrunGuid(): string | undefined;
    /** Asks the server. */
    getServerVersion(): Promise<string>;
    /** A forced call asks the server, also in the other operations that take the word. */
    getAccountInfo(force?: boolean): Promise<AccountRecord>;
    getContact(force?: boolean): Promise<unknown>;
    updateCalStatusSettings(settings: unknown): Promise<unknown>;
    isBasicUser(): boolean;
    isPspEnabled(): boolean;
    isTelephonyOnlyMode(): boolean;
    /** The devices that ring for the user now. */
    getInboundDestinations(): readonly { number: string }[];
    isChatEnabled(): boolean;
    hasCallFeature(): boolean;
    isPresencePrivacyActivated(): boolean;
    updateFerrunGuid(guid: string): void;
    destinations?: readonly Destination[];
    getDestinationList(): readonly Destination[];
    getDestinations(force?: boolean): Promise<readonly Destination[]>;
    getActiveSipPhoneDest(): unknown;
    getTqSevenCLINumbers(): Promise<unknown>;
    getCtiDevices(force?: boolean, fromCache?: boolean): Promise<unknown>;
    getTerminalData(force?: boolean): Promise<unknown>;
    /** The record itself: its fields are changed in place. */
    fetchTerminalData(): TerminalData;
    getCstaStatus(): { multiplicity: boolean; numberConversion: boolean };
    setCstaStatus(multiplicity: boolean, numberConversion: boolean): void;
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
    isActiveCall(): boolean;
    /** Reconnects the native stack. */
    connectPSP(connect: boolean): void;
    /** The server's session is up, or no longer. */
    onWspConnected(connected: boolean): void;
    /** It is back after it was lost. */
    onWspReconnected(): void;
    registrationChanged: Notified;
  } | null;
  Ferrun: {
    getIsEnabled(): boolean;
    deleteComponentCacheDB(): void;
    is_clientoffline(): boolean;
    setFerrunEnabled(enabled: boolean): void;
    readonly ENABLED_STATE_CHANGED: string;
    /** The keystore's entry for the cloud chat. */
    readonly CONVERSATION_SETTINGS_KEY: string;
    loadConversationSettings(): unknown;
  } | null;
  /** The start of the models. */
  MODEL_START: {
    isStarted(): boolean;
    /** Brings all of them up to date. */
    lateStart(clean?: boolean): void;
  } | null;
  PHONE: {
    /** The destination through which the user calls. */
    callUsingDest(): { number: string; clIsInboundActive?: boolean } | null;
    /** The softphone's calls run through Android's own call list. */
    isUsingConnectionService: boolean;
    /** The softphone's line. */
    getSipPhoneDestination(): { number: string } | null;
    /** Empty for a device that can't be used. */
    getDeviceName(id: unknown): string;
    /** Asks at each call. */
    readonly PROMPT: number;
    setCallUsing(id: number, tellAlways: boolean, asOverride: boolean): void;
  } | null;
  CALLS: {
    currentCalls: readonly { pspCall?: unknown; state: number }[];
    /** Forgets the desk phones' calls. */
    clearCtiCalls(): void;
    handleCallNotification: Notified;
  } | null;
  /** The softphone's native part. */
  PSP_PLUGIN: {
    handleSipWakeUpPushEvent(): void;
    /** Settles once the stack runs. */
    handleCallPushEvent(): Promise<unknown>;
    /** In so many ms; 0 calls it off. */
    schedulePspDisconnect?(delay: number): void;
    /** The user is here: an app that a push has started stays open. */
    resetAppClose(): void;
  } | null;
  IMAGE_CACHE: {
    setCachedImageFromHash(name: string, dataUrl: string): unknown;
    /** A data URL; empty when there is none. */
    getCachedImage(address: string): Promise<string>;
  } | null;
  CONTACTS: {
    getImageUrl(contact: ContactFull): string;
    getFullContactById(id: string, refresh: boolean): Promise<ContactFull>;
    /** Asks the server. */
    retrieveContacts(ids: readonly string[]): Promise<unknown>;
  } | null;
  DEPLOYU: {
    openUpdatePasswordDialog(): void;
    /** There is a configuration of this version. */
    handleNotification(version: number): void;
    /** Fetches the configuration. One that has changed restarts the app; else `onFailure` is called. */
    getConfig(onFailure: () => void, loginRefused: boolean): unknown;
  } | null;
  WZAUTHMODEL: {
    /** -1 without a refresh token, 1 after a failed or too old refresh, else 0. */
    didTokenRefreshFail(): number;
    /** After a refused request has led to a new token, seconds in which no other does. */
    readonly COMMS401_IGNORE_DUR: number;
    /** Makes the new token the account's password. */
    refreshWzAuthToken(force: boolean): Promise<unknown>;
    /** In ms since 1970; 0 before any. */
    getLastSuccessRefreshTime(): number;
    /** For so many seconds a token counts as new. */
    readonly WZ_ANY_REQ_THROTTLE_DURATION: number;
    /** The login page is open. */
    reloginRequired(): boolean;
    reLoginWithToken(email: string, options: { loginFromDeployu: boolean }, upn: string): Promise<unknown>;
    stopSpinner(error: unknown): void;
    handle401ForNewToken(): unknown;
    logoutUser(): Promise<unknown>;
  } | null;
  PUSH_HANDLER: {
    unregisterPush(logout: boolean): Promise<unknown>;
    registerPspToPush(on: boolean): void;
    /** Apple's second way to wake a softphone. */
    isAppleVoipV2(): boolean;
  } | null;
  STATUS: {
    /** The user doesn't want to be disturbed. */
    isDND(): boolean;
    getCalCredentials(): CalendarCredentials | undefined;
    updateCalFeatureAccess(access: Record<string, unknown>): void;
    getCurrentStatus(): UserStatus | undefined;
    fetchStatuses(): Promise<unknown>;
    fetchCurrentStatus(): Promise<unknown>;
    fetchCalCredentials(): Promise<unknown>;
    updateStatus(status: UserStatus): Promise<unknown>;
    /** Sets anew what depends on the device: locked, busy. */
    connected(): void;
  } | null;
  PRESENCE: { handleMessage: Notified; restartPresences(): Promise<unknown> } | null;
  WHITELIST: {
    fetchWhiteListMembers(): Promise<unknown>;
    getRequestPresencePrivacy: Notified;
    removeRequestPresencePrivacy: Notified;
    onEnterprisePresenceSettingReceived(setting: string): void;
    onAccountPresenceSettingReceived(setting: string, fromEnterprise?: boolean): void;
  } | null;
  LOCATIONS: { fetchCorpLocations(): Promise<unknown> } | null;
  SCHEDULES: { getSchedules(force: boolean): Promise<unknown> } | null;
  GROUPS: { fetchContactGroups(): Promise<unknown>; fetchGroupMembers(id: number): Promise<unknown> } | null;
  CALL_LOGS: { fetchAllCallLogsForDelete(calls: null): Promise<unknown> } | null;
  VOICEMAIL: {
    /** The server only says that there are messages. */
    isMWIVoicemail(): boolean;
    /** -1: some. */
    setVoicemailCount(count: number): void;
    fetchVoiceMailMessages(): Promise<unknown>;
  } | null;
  NOTIFICATIONS: { clearVoicemail(): void; notifyVoicemail(): void } | null;
  CHATMODEL: {
    onWspNotification: Notified;
    /** What the device's own part has kept goes to the handler. */
    pullFromBackground(handler: (message: any) => void): void;
    /** After a new session the server knows none of the chats. */
    onNewWSPConnection(isNewSession: boolean): void;
  } | null;
  SHORTCUTS: {
    shortcutAdded(key: string): void;
    shortcutUpdated(key: string): void;
    shortcutDeleted(key: string): void;
  } | null;
  DAVAVA: {
    onChannelInvite: Notified;
    onChannelDelete: Notified;
    removeUserFromChannelLocally(id: string): void;
  } | null;
  DAVAVASERVICE: { refreshOauthToken(): Promise<unknown> } | null;
  ZEBCREATE_MODEL: { onMeetStarted: Notified; onMeetInviteReceived: Notified; onMeetEnded: Notified } | null;
  PICKUPCALL: { onAccountPickupCallSettingReceived(notify: string, delay: number): void } | null;
  CALLTHROUGH_HANDLER: {
    onStart(enabled: boolean): void;
    handleCallthroughSuccess: Notified;
    handleCallthroughFailure: Notified;
    handleCallthroughProgess: Notified;
    updateCallthroughNumber(number: string, mobile: string, ctiId: string | undefined, id: number): void;
  } | null;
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
  CALL_UI: {
    getPrimaryCall(): unknown;
    showCallViews(): boolean;
    isCallActive(): boolean;
    doEndCall(call: null, session: null, softphone: boolean): unknown;
  } | null;
  MEET_MODEL: {
    getActiveMeet(): unknown;
    isActiveMeet(): boolean;
    clearMeet(): void;
    onMeetStarted: Notified;
    onMeetInviteReceived: Notified;
    onMeetEnded: Notified;
    onMeetLeft: Notified;
  } | null;
  MAINMENU: { onKeyboardShowing(showing: boolean, inCall?: boolean): void } | null;
}

export const neighbours: Neighbours = {
  USER: null,
  ContactHelper: null,
  PSP: null,
  Ferrun: null,
  MODEL_START: null,
  PHONE: null,
  CALLS: null,
  PSP_PLUGIN: null,
  IMAGE_CACHE: null,
  CONTACTS: null,
  DEPLOYU: null,
  WZAUTHMODEL: null,
  PUSH_HANDLER: null,
  STATUS: null,
  PRESENCE: null,
  WHITELIST: null,
  LOCATIONS: null,
  SCHEDULES: null,
  GROUPS: null,
  CALL_LOGS: null,
  VOICEMAIL: null,
  NOTIFICATIONS: null,
  CHATMODEL: null,
  SHORTCUTS: null,
  DAVAVA: null,
  DAVAVASERVICE: null,
  ZEBCREATE_MODEL: null,
  PICKUPCALL: null,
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
