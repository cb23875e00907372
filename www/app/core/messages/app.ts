import type { LayoutMode } from '../view/metrics.ts';
import type { Overlays } from '../view/overlays.ts';
import type { ShowRequest } from '../../application/requests/show-requests.ts';
import type { ViewRequest } from '../../deploy/view-state.ts';
import type { AccountChange } from '../../server/user/account-changes.ts';
import type { NotificationDialog } from '../../widgets/notices/banners.ts';
import type { Bare } from './index.ts';

/** The window, the app's life, the account, and what lies over the pages. */
export interface AppMessages {
  // The window
  resize: { fromBanner?: boolean };
  /** The phone was turned. */
  rotate: Bare;
  /** The window's width has changed so much that pages have another place. */
  modeChanged: { type?: 'screenClosed'; oldMode?: LayoutMode | undefined; newMode?: LayoutMode };
  fullscreenChanged: { fullscreen: boolean };
  /** The place of what the shell draws behind the page may have changed. */
  nativeUiChange: Bare;
  /** The menu was shown or hidden. */
  adjustElementsHeight: Bare;
  keyboardWillShow: Bare;
  keyboardDidShow: Bare;
  keyboardWillHide: Bare;
  keyboardDidHide: Bare;
  /** The app stops taking touches while a page slides in, or takes them again. */
  userInputChanged: Bare;
  /** A list was redrawn. After that, Edge may fail to show the border beside it. */
  ensureEdgeBorder: Bare;
  /** The shell's status bar was tapped. */
  scrollTop: Bare;
  /** Dialogs, menus or calls that lie over the page were opened or closed. */
  overlays: { active: boolean; overlays: Overlays };
  inAppToastShown: { showing: true; notifOb: NotificationDialog } | { showing: false; notifOb?: never };

  // The app's life
  loggedIn: Bare;
  appPaused: { user: boolean };
  appResumed: Bare;
  appBackgrounded: Bare;
  appForegrounded: Bare;
  /** The user is looking at the app: the system's notices of what they now see can go. */
  clearNotifications: Bare;
  /** A notice, a push or a link wants to open a place in the app. */
  showRequest: ShowRequest;
  showCrashDialog: Bare;
  /** The server asks for a newer client, or may offer one. */
  updateClient: Bare;
  clientUpdateAvailable: { currentVersion: string; newVersion: string; fileUrl: string };

  // The servers
  /** Above 0 there is a network. */
  networkStateChanged: { state: number };
  /** The status of the live session has changed. */
  wspStatus: { status: number; code?: string | undefined };
  serverConnectionBannerChange: { showing: boolean };
  /** The live session has been away for a while: a meeting that depends on it ends. */
  wspConnectionLost: { action: 'closeDavavaMeet' };
  /** The server can’t reach the telephone system. */
  pbxFailure: Bare;

  // The account
  userModel: AccountChange;
  /** For the view that shows the deployment: the next step. */
  updateDeployuView: ViewRequest;
  /** A browser has returned from the cloud's login page. */
  wzlogin: { un: string; sn: string; at: string };
  wzLoginFail: { err: unknown };
  /** The cloud's token has come, or could not be renewed. The next renewal is due in this many seconds. */
  cloudTokenDue: { seconds: number };
  /** The component for the emergency location has to read the account again. */
  reconfigureRayBaum: Bare;
  /** The entries of the settings' page have changed. */
  addSettingElement: Bare;
  showWZChatOptions: Bare;
  webRTC_SipUserChanged: Bare;
  /** The administrator has decided whether the app starts with the computer. */
  refreshAutoStart: { value: boolean };
}
