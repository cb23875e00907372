import { build } from '../../../app/core/build.ts';
import { asHostPart, serviceAddress } from './address.ts';
import type { AppInfo } from './app-info.ts';
import { AuthenticationService } from './authentication.ts';
import { Http, type FetchProvider } from './http.ts';
import { HttpService } from './http-service.ts';
import type { NotificationsService } from './notifications.ts';
import { HostCache, type Transport } from './requester.ts';
import { SealedStore, StorageService, type StorageAsync } from './storage.ts';

/**
 * The page's configuration. A value that isn't set is made when it is first read. Each object keeps what it finds
 * then, so set `appInfo`, `storage`, `cloud` and `stage` before making the first client.
 */
export class Config {
  static cloud?: string;
  static stage?: string;
  static appInfo?: AppInfo;
  static notifications?: NotificationsService;
  /** In ms. 0 means no limit. */
  static requestTimeoutMilliseconds = 0;
  /** False in the chat library's build: it uses its host's transport, or none. */
  static makesHttpService = true;

  static #storage?: StorageAsync;
  static #fetch?: FetchProvider;
  static #http?: Http;
  static #authentication?: AuthenticationService;
  static #httpService?: Transport;
  static #hostCache?: HostCache;

  static get storage(): StorageAsync | undefined {
    const store = Config.#storage ? undefined : webStore();
    if (store) Config.#storage = new StorageService(new SealedStore(store));
    return Config.#storage;
  }
  static set storage(storage) {
    Config.#storage = storage;
  }

  static get fetch(): FetchProvider {
    const { fetch } = globalThis;
    if (!Config.#fetch && !fetch) throw new Error('Unable to get fetch function');
    return (Config.#fetch ??= { fetch: (url, init) => fetch(url, init) });
  }
  static set fetch(provider: FetchProvider | undefined) {
    Config.#fetch = provider;
  }

  static get http(): Http {
    const limit = (milliseconds?: number) => milliseconds || Config.requestTimeoutMilliseconds;
    return (Config.#http ??= new Http(Config.fetch, limit, { appInfo: Config.appInfo }));
  }
  static set http(http: Http | undefined) {
    Config.#http = http;
  }

  static get authentication(): AuthenticationService {
    if (!Config.#authentication) {
      const { cloud, stage, http, storage: store } = Config;
      Config.authentication = new AuthenticationService({ cloud, stage, http, store });
      // Uses the hosts that others have fetched, but never fetches any itself, as that needs a token.
      Config.#authentication!.serviceRequester.hostCache = Config.hostCache;
    }
    return Config.#authentication!;
  }
  static set authentication(authentication: AuthenticationService | undefined) {
    Config.#authentication = authentication;
    if (!authentication) return;
    Config.#httpService = new HttpService({ http: Config.http, tokenStore: authentication });
    Config.#hostCache = new HostCache({ http: Config.#httpService });
  }

  static get httpService(): Transport | undefined {
    if (!Config.#httpService && Config.makesHttpService) void Config.authentication;
    return Config.#httpService;
  }
  static set httpService(transport) {
    Config.#httpService = transport;
  }

  static get hostCache(): HostCache {
    // Read first, as that may also make the shared cache.
    const http = Config.#hostCache ? undefined : Config.httpService;
    return (Config.#hostCache ??= new HostCache({ http }));
  }
  static set hostCache(cache: HostCache | undefined) {
    Config.#hostCache = cache;
  }

  static createServiceUrl(params: {
    service: string;
    version: string;
    cloud?: string;
    stage?: string;
  }): string {
    const { localCloud, apiDomain } = build.settings;
    if (build.debug && localCloud) return `${localCloud}${params.service}/${params.version}`;
    return serviceAddress(params.service, params.version, {
      cloud: asHostPart(params.cloud) ?? asHostPart(Config.cloud) ?? 'public',
      stage: asHostPart(params.stage) ?? asHostPart(Config.stage) ?? 'live',
      domain: apiDomain,
    });
  }
}

function webStore(): Storage | undefined {
  try {
    return globalThis.localStorage;
  } catch {
    // Some pages have no origin.
    return undefined;
  }
}
