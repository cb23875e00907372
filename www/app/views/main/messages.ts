import { slots } from '../../core/slots.ts';
import { handleChatNotificationClick, handleNewChatMsg } from './chat-news.ts';
import { CALL_UI } from '../../calls/ui/index.ts';
import { build } from '../../core/build.ts';
import { Messenger, type Message } from '../../core/bus.ts';
import { addClass, removeClass, setClass } from '../../core/dom/elements.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { METRICS } from '../../core/view/metrics.ts';
import { reportException } from '../../core/namespace.ts';
import { userProfileChangeRestartClient } from '../../server/user/profile.ts';
import { isMinServer } from '../../core/utils/versions.ts';
import { WSP } from '../../server/socket/index.ts';
import { isBasicUser } from '../../server/user/rights.ts';
import { MAINMENU } from '../menu/index.ts';
import { DialogUtils } from '../../widgets/dialogs/dialog-utils.ts';
import { handleChatNotif, updateBadgeCount } from './badges.ts';
import { verifyDeployment } from './updates/deployment-check.ts';
import type { MainView, PageRequest } from './main-view.ts';
import { removeActivePageHighlight, setOriginElement, type OriginElement } from './pages/origin.ts';
import { showCrashDialog, updateClient } from './updates/update-dialogs.ts';
import { checkDaily, checkForClientAndServerUpdates } from './updates/updates.ts';
import { PSP } from '../../softphone/index.ts';
import type { CallUiEvent } from '../../calls/ui/state.ts';
import type { Closing, Removal } from './pages/page-host.ts';
import type { SubPageRequest } from './pages/page-stack.ts';

/** By a message's name. Each handler says which fields it expects. */
export type Handlers = Record<string, (message: never) => void>;

/** In ms. After a change of the network, the account is looked at once the session had time to come back. */
const PROFILE_DELAY = 5000;
const EDGE_MOMENT = 50;

/** The type under which the usage metrics keep them. */
const CAMPAIGNS = 1;

const report = (work: Promise<unknown> | undefined) => void work?.catch(reportException);

/** The messages that the main view acts on. */
export function messageHandlers(view: MainView): Handlers {
  const { menu, notificationBar: banner } = view;
  const refreshMessages = () => report(menu.insertChatMenuItem(true));
  const onRegistration = ({ type }: Message) => type === 'registrationChanged' && refreshMessages();

  return {
    showPage: (message: PageRequest) => view.showPage(message),
    showSubPage: (message: SubPageRequest) => view.showSubPage(message),
    removeSubPage: (message: Closing) => view.removePage(message),
    removePageByType: (message: Removal) => METRICS.STATIC_LAYOUT || view.removePageByType(message),
    clearPageStack: (message: { includingPhone?: boolean }) => view.clearPageStack(message),
    setOriginElement: ({ element }: { element?: OriginElement | null }) => setOriginElement(element),
    removeActivePageHighlight,
    closePreferenceWindow: () => view.preferencesWindow?.dismiss(),
    modeChanged: ({ newMode }: { newMode?: { popupPreferences?: boolean } }) =>
      newMode && !newMode.popupPreferences && view.embedPreferences(),
    resize: ({ fromBanner }: { fromBanner?: boolean }) => view.onSize(fromBanner),
    rotate: () => METRICS.STATIC_LAYOUT && !kivo.v.landscape && MAINMENU.setMenuVisiblity(true),
    ensureEdgeBorder: () => redrawBorder([view.controls.header, view.mainDiv]),

    callUiEvent: (event: CallUiEvent) => view.callPages.handleCallUiEvent(event),
    showMeetPage: ({ show }: { show: boolean }) => view.meetingScreen.showMeetPage(show),
    minimiseCallPages: () => {
      kivo.app.meetView?.toggleMinimise(true);
      CALL_UI.showView(CALL_UI.CALL_VIEW.MAIN);
    },
    fullscreenChanged: ({ fullscreen }: { fullscreen: boolean }) =>
      setClass(view.container, 'fullscreen-overlay', fullscreen),

    updateBadgeCount: ({ badgeName }: { badgeName: string }) => report(updateBadgeCount(badgeName)),
    'zeb-change': () => report(updateBadgeCount('FerrunChat')),
    chatNotif: () => report(handleChatNotif()),
    meetingsEnabledChange: () => report(menu.meetingsEnabledChange()),
    chatsmodel: onRegistration,
    ferrun: (message: Message) => {
      onRegistration(message);
      if (message.type === 'msg' && message.ferrunFlag && !isBasicUser()) handleNewChatMsg(view, message);
    },
    newChatMessage: () => handleNewChatMsg(view),
    handleChatNotificationClick: (message: Message) => handleChatNotificationClick(view, message),
    FerrunEnabledChanged: refreshMessages,
    showStreamPage: (message: Message) => view.streamPage.showStreamPage(message),
    hideStreamPage: () => view.streamPage.hideStreamPage(),
    removeStreamPage: () => view.streamPage.removeStreamPage(),
    closeDeletedChannel: ({ channelId }: { channelId: string }) =>
      view.streamPage.closeDeletedChannel(channelId),
    'davava-change': (message: Message) => {
      const { type, isAccessible } = message;
      view.streamPage.onChannelChange(message);
      if (type === 'davava-enabled-change' && isAccessible) refreshMessages();
    },
    userModel: ({ type }: Message) => {
      if (type === 'account') report(menu.insertChatMenuItem());
      else if (type === 'destinations') report(verifyDeployment());
      else if (type === 'features') Messenger.sendBroadcastMessage({ name: 'reconfigureRayBaum' });
    },

    wspStatus: ({ status }: { status: number }) => banner.handleConnectionUpdate(status),
    psp: () => {
      if (build.ios && PSP.isPSPReady()) banner.dismissConnecting();
      banner.handleConnectionUpdate(WSP.getStatus());
    },
    ShowConnectionInProgress: () => banner.showConnecting(),
    DismissConnectionInProgress: () => banner.dismissConnecting(),
    removeServerConnectionBanner: () => banner.close(),
    networkStateChanged: ({ state }: { state: number }) => {
      menu.handleViewOnNetStat(state);
      banner.setText(state);
      if (state > 0 && isMinServer('9.3'))
        setTimeout(() => report(userProfileChangeRestartClient()), PROFILE_DELAY);
    },

    appForegrounded: () => {
      if (view.inboundCallFlashing) slots.PLATFORM_PLUGIN?.clearFlashTaskbar();
      view.inboundCallFlashing = false;
      if (build.ios) banner.wakeUp();
      if (!kivo.app.hasStartRequest) report(checkDaily());
    },
    appResumed: () => {
      if (!build.ios && !build.android) return;
      banner.wakeUp();
      showCampaign(view);
    },
    clientUpdateAvailable: updateClient,
    updateClient: () => report(checkForClientAndServerUpdates()),
    showCrashDialog,
    pbxFailure: () => {
      const { PortForwardingErrorMessage, PortForwardingErrorTitle } = Locale.S;
      DialogUtils.showToast(PortForwardingErrorMessage, PortForwardingErrorTitle);
    },
    shownotif: ({ text, title }: { text: string; title?: string }) => DialogUtils.showToast(text, title),
  };
}

/** One browser forgets an area's border while a frame in it loads. */
function redrawBorder(areas: HTMLElement[]): void {
  for (const area of areas) removeClass(area, 'fixed-column');
  setTimeout(() => areas.forEach((area) => addClass(area, 'fixed-column')), EDGE_MOMENT);
}

/** A host's usage metrics may have something to tell the user. Without a host nothing comes. */
function showCampaign(view: MainView): void {
  kivo.logObjectsOfType(CAMPAIGNS, ([campaign]: object[] = []) => {
    if (!campaign || kivo.app.pages.viewExists?.('campaign') || kivo.app.state.isInCall()) return;
    view.pushPage('campaign', { campaign });
  });
}
