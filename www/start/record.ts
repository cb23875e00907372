import { markup } from '../templates/markup.g.ts';
import { buildSettings, type BuildSettings } from './settings.ts';

type Templates = typeof markup;

/** The constants of one build, which the page defines before the main program. */
export interface BuildRecord extends Templates {
  /** Exactly one of these is set: it chooses each platform's road through the code. */
  android: boolean;
  ios: boolean;
  osx: boolean;
  win10: boolean;
  browser: boolean;
  /** A Windows 7 host; the host check sets it. */
  win7: boolean;
  /** The client type as servers and diagnostics know it. */
  os: string;

  debug: boolean;
  promiseLogResolve: boolean;
  promiseLogReject: boolean;
  promiseLogUnhandledRejection: boolean;
  /** Milliseconds after which an open promise is reported; 0 reports none. */
  promiseLogLate: number;
  logCallsToAnalytics: boolean;
  disableXhrCaching: boolean;
  localSendDiagnosticsUrl: string;
  useProxyServer: boolean;

  canOverlayUi: boolean;
  iOSCallKit: boolean;
  davavaEnabled: boolean;
  pushOnly: boolean;
  pspEnabled: boolean;
  platformCanClearCookies: boolean;
  useIndexedDB: boolean;
  SfB: boolean;

  appName: string;
  clientName: string;
  variant: string;
  appVersion: string;
  appVersionMajor: number;
  appVersionMinor: number;
  appVersionPoint: number;
  appVersionBuild: number;
  appVersionBuildTC: string;
  appVersionIncludeBuild: boolean;
  appPSPVersionBuildTC: string;

  /** The layout metrics as JSON text. */
  metrics: string;
  /** Allowed directions, "p" and "l": those of phones, a bar, those of other devices. */
  orientations: string;

  settings: BuildSettings;
  /** For development: the chat mode of a profile whose settings name none. */
  chatMode?: 'dual';
  /** For development: an account that the login page fills in, and whether its softphone begins switched on. */
  readyAccount?: { user: string; password: string; softphone?: boolean };
}

/** The version and build number come from the bundler, so that package and page agree. */
declare const __APP_VERSION__: string;
declare const __BUILD_NUMBER__: string;

const [major = 0, minor = 0, point = 0] = __APP_VERSION__.split('.').map(Number);

/** A platform's record: what all share, and on top what it sets for itself. */
export function buildRecord(
  platform: Partial<BuildRecord> & Pick<BuildRecord, 'os' | 'metrics'>,
): BuildRecord {
  return {
    android: false,
    ios: false,
    osx: false,
    win10: false,
    browser: false,
    win7: false,
    debug: false,
    promiseLogResolve: false,
    promiseLogReject: false,
    promiseLogUnhandledRejection: false,
    promiseLogLate: 0,
    logCallsToAnalytics: false,
    disableXhrCaching: false,
    localSendDiagnosticsUrl: '',
    useProxyServer: false,
    canOverlayUi: false,
    iOSCallKit: false,
    davavaEnabled: false,
    pushOnly: false,
    pspEnabled: false,
    platformCanClearCookies: false,
    useIndexedDB: true,
    SfB: false,
    appName: 'Dravix',
    clientName: 'dravix',
    variant: '',
    appVersion: __APP_VERSION__,
    appVersionMajor: major,
    appVersionMinor: minor,
    appVersionPoint: point,
    appVersionBuild: Number(__BUILD_NUMBER__),
    appVersionBuildTC: __BUILD_NUMBER__,
    appVersionIncludeBuild: false,
    appPSPVersionBuildTC: '',
    orientations: 'p|pl',
    settings: buildSettings,
    ...markup,
    ...platform,
  };
}

/** Defines what the page's later scripts find on the window. */
export function publish(build: BuildRecord): void {
  Object.assign(globalThis, { locales, runtimeSettings: {}, build });
}

/**
 * The supported languages. The order matters: as a last resort the first code that begins like the
 * device's language is taken, so each plain code stands before its regional variants.
 */
export const locales = 'en fi de es es_mx fr fr_ca it nl no sv zh zh_tw pt pt_br da pl ru'.split(' ');
