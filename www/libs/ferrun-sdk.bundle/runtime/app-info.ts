import { Utils } from './utils.ts';

export interface NamedVersion {
  name: string;
  version?: string;
}

interface AppInfoParams {
  idGenerator?: () => string;
  correlationIdPrefix?: string;
  /** Whether to send a further header with the app, the platform and the id of the page load. */
  enableAppHeader?: boolean;
  app?: NamedVersion;
  platform?: NamedVersion;
}

/** The headers by which the platform's operators find the app that has sent a request. */
export class AppInfo {
  static correlationIdHeader = 'x-vorlund-correlation-id';
  static appHeader = 'x-vorlund-app';

  idGenerator: () => string;
  fixedHeaders: Record<string, string>;

  constructor(params: AppInfoParams = {}) {
    this.idGenerator = params.idGenerator ?? Utils.getGuid;
    const prefix = params.correlationIdPrefix;
    this.fixedHeaders = { [AppInfo.correlationIdHeader]: prefix ? `${prefix}-`.toLowerCase() : '' };
    if (params.enableAppHeader) {
      this.fixedHeaders[AppInfo.appHeader] = [
        entry('app', params.app),
        entry('platform', params.platform ?? Platform.detectPlatform()),
        entry('session', { name: this.idGenerator() }),
      ].join('');
    }
  }

  /** Makes the headers for one request. Each request has an id of its own. */
  getAppHeaders(): Record<string, string> {
    const name = AppInfo.correlationIdHeader;
    return { ...this.fixedHeaders, [name]: this.fixedHeaders[name] + this.idGenerator() };
  }
}

function entry(category: string, what?: NamedVersion): string {
  if (!what) return '';
  return `${category}=${what.name}${what.version ? `/${what.version}` : ''};`.toLowerCase();
}

/** The first match counts: an Xbox also calls itself Windows, and an Android phone Linux. */
const platforms: [RegExp, string][] = [
  [/xbox/, 'xbox'],
  [/windows-mobile-([\d.]+)?/, 'windows-mobile'],
  [/windows-nt-([\d.]+)?/, 'windows'],
  [/android-([\d.]+)?/, 'android'],
  [/mac-os-x-([\d.]+)?/, 'mac'],
  [/os-([\d.]+)?-like-mac-os-x/, 'ios'],
  [/linux/, 'linux'],
];

export class Platform {
  static disableDetection = false;

  static detectPlatform(): NamedVersion | undefined {
    const system = globalThis.navigator?.userAgent.match(/\(([^)]+)\)/)?.[1];
    if (Platform.disableDetection || !system) return undefined;
    const text = system.replace(/; ?/g, ',').replaceAll(' ', '-').replaceAll('_', '.').toLowerCase();
    for (const [pattern, name] of platforms) {
      const found = text.match(pattern);
      if (found) return found[1] ? { name, version: found[1] } : { name };
    }
    return undefined;
  }
}
