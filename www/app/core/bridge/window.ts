import { outsideSchemes } from '../../../host/outside-schemes.ts';
import { LOG } from '../log.ts';
import { reportException } from '../namespace.ts';
import { AnswerSlot } from './answers.ts';
import { remoteViews } from './remote-views.ts';
import { forward, isDesktopHost, quendar, type PlatformData } from './shell.ts';

const platformData = new AnswerSlot<[PlatformData]>();

/** The app's start, its window, and the ways out of the app. */
export const windowOperations = {
  ...forward(quendar, {
    onStart: 0,
    onResize: 0,
    hideBars: 1,
    disableSleep: 1,
    nativeFunc: 1,
    sendEmail: 4,
    setPushFeature: 1,
    log: 1,
  }),

  /** Called on the page's load event. The shell then calls `onStdLoad`. */
  onModelLoaded(): void {
    if (!isDesktopHost()) quendar().onModelLoaded();
  },
  getPlatformData(callback: (data: PlatformData) => void): void {
    platformData.request(() => quendar().getPlatformData(), callback);
  },
  platformDataCallback: platformData.answer,

  allowDirections(portrait: boolean, landscape: boolean): void {
    if (!isDesktopHost()) quendar().allowDirections(portrait, landscape);
  },
  removeSplash(): void {
    if (!isDesktopHost()) quendar().removeSplash('dummy');
  },
  /** Goes to the phone's own screens or, with false, only to the background. */
  returnToPhone(toPhone?: boolean): void {
    if (toPhone === false) quendar().sendToBackground();
    else quendar().returnToPhone();
  },

  externalUrl(url: string): void {
    // Only known schemes, as other people write the addresses in chat cards and messages.
    const scheme = URL.canParse(url) ? new URL(url).protocol : '';
    if (outsideSchemes.includes(scheme)) quendar().externalUrl(url);
    else LOG.w('Plugin', `externalUrl: "${scheme}" addresses are not opened`);
  },
  /** Opens the cloud's sign-in page. It returns to the app by an open request. */
  goToRedirectUrl(url: string): void {
    if (url) remoteViews.openRemote(signInView, url, () => remoteViews.closeRemote(signInView));
    else LOG.i('Plugin', ' WZ Login URL invalid');
  },

  clearCaches(_unused: unknown, cookies?: boolean): void {
    if (cookies && isDesktopHost()) {
      quendar().log('*** No cookie deletion support in Pelorin - just restart! ***');
    }
    quendar().clearCaches(cookies || '');
  },
  push: {
    register: (a: unknown, b: unknown): void => quendar().registerPush(a, b),
    unregister: (): void => quendar().unregisterPush(),
  },

  /** Does nothing on the hosts of today. */
  setTelephonyMode(_on: boolean): void {},

  // The following are not used by the app: they are for pages that hosts bring.
  ...forward(quendar, {
    showBars: 1,
    setWindowState: 3,
    disableBackButton: 1,
    getStore: 0,
    internetSettings: 1,
  }),
  /** The shell's log, as `log` is; `logMessage` writes to the web view's console. */
  logConsole: (text: string): void => quendar().log(text),
  setBackButton: (text = ''): void => quendar().setBackButton(text),
  setStore: (text = ''): void => quendar().setStore(text),
  flipView: (a: unknown, b: unknown, c: unknown = 0): void => quendar().flipView(a, b, c),
  flipRemoteView: (a: unknown, b: unknown, c: unknown = 0): void => quendar().flipRemoteView(a, b, c),
  post(destination: string, message: string, parameter: unknown): void {
    const isRecord = typeof parameter === 'object' && parameter !== null;
    if (!isRecord) {
      quendar().log(
        `kivo.post called with non-object parameter. Dest: ${destination}, msg: ${message}, param: ${parameter}`,
      );
    }
    quendar().post(destination, message, isRecord ? JSON.stringify(parameter) : '');
  },

  hasHardwareBack: true,
  hasHardwareSearch: true,
  /** The shell asks whether the page handles the search key. A page does so by defining `onHardwareSearch`. */
  _onHardwareSearch(): void {
    let taken = false;
    try {
      taken = Boolean((globalThis as { onHardwareSearch?: () => unknown }).onHardwareSearch?.());
    } catch (error) {
      reportException(error);
    }
    quendar().Return(taken);
  },
  enableScrolling(..._flags: boolean[]): void {},
  clearLocalStorage(): void {},
};

const signInView = 'DRAVIXWZ';
