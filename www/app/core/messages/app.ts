import type { LayoutMode } from '../view/metrics.ts';
import type { Overlays } from '../view/overlays.ts';
import type { ShowRequest } from '../../application/requests/show-requests.ts';
import type { ViewRequest } from '../../deploy/view-state.ts';
import type { AccountChange } from '../../server/user/messages.ts';
import type { NotificationDialog } from '../../widgets/notices/banners.ts';
import type { Bare } from './index.ts';

/** The window, the app's life, the account, and what lies over the pages. */
export interface AppMessages {
  // The window
  resize: { fromBanner?: boolean };
  /** A phone was turned. */
  rotate: Bare;
  /** The window has become so much wider or narrower that pages stand elsewhere. */
  modeChanged: { type?: 'screenClosed'; oldMode?: LayoutMode | undefined; newMode?: LayoutMode };
  fullscreenChanged: { fullscreen: boolean };
  /** What the shell draws behind the page may have to move. */
  nativeUiChange: Bare;
  /** The menu has come or gone. */
  adjustElementsHeight: Bare;
  keyboardWillShow: Bare;
  keyboardDidShow: Bare;
  keyboardWillHide: Bare;
  keyboardDidHide: Bare;
  /** A page slides in, and the app takes no touches; or it takes them again. */
  userInputChanged: Bare;
  /** A list was drawn anew, after which Edge may have lost the border beside it. */
  ensureEdgeBorder: Bare;
  /** The shell's status bar was tapped. */
  scrollTop: Bare;
  /** Dialogs, menus and calls that lie over the page have come or gone. */
  overlays: { active: boolean; overlays: Overlays };
  inAppToastShown: { showing: true; notifOb: NotificationDialog } | { showing: false; notifOb?: never };

  // The app's life
  loggedIn: Bare;
  appPaused: { user: boolean };
  appResumed: Bare;
  appBackgrounded: Bare;
  appForegrounded: Bare;
  /** The user is looking: the system's notices of what they now see are needless. */
  clearNotifications: Bare;
  /** A notice, a push or a link asks for a place in the app. */
  showRequest: ShowRequest;
  showCrashDialog: Bare;
  /** The server asks for a newer client, or may have one. */
  updateClient: Bare;
  clientUpdateAvailable: { currentVersion: string; newVersion: string; fileUrl: string };

  // The servers
  /** Above 0 there is a network. */
  networkStateChanged: { state: number };
  /** The live session has another status. */
  wspStatus: { status: number; code?: string | undefined };
  serverConnectionBannerChange: { showing: boolean };
  /** The live session has stayed away for a while: a meeting that hangs on it ends. */
  wspConnectionLost: { action: 'closeDavavaMeet' };
  /** The server can’t reach the telephone system. */
  pbxFailure: Bare;

  // The account
  userModel: AccountChange;
  /** A step of the deployment to the view that shows it. */
  updateDeployuView: ViewRequest;
  /** A browser has come back from the cloud's login page. */
  wzlogin: { un: string; sn: string; at: string };
  wzLoginFail: { err: unknown };
  /** The cloud's token has come, or was not renewed: the next renewal is due in so many seconds. */
  cloudTokenDue: { seconds: number };
  /** The emergency location's component reads the account anew. */
  reconfigureRayBaum: Bare;
  /** The settings' page has other entries. */
  addSettingElement: Bare;
  showWZChatOptions: Bare;
  webRTC_SipUserChanged: Bare;
  /** The administrator decides whether the app starts with the computer. */
  refreshAutoStart: { value: boolean };
}
