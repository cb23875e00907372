import { asHost, asHostPart, requestAddress, type Query } from './address.ts';
import { Config } from './config.ts';
import type { HttpRequest, HttpResponse } from './http.ts';
import { inTime } from './in-time.ts';
import { Utils, type ItemCollection } from './utils.ts';

/** Sends requests: the plain transport, the authenticated one, or one of the caller's own. */
export interface Transport {
  request(request: HttpRequest): Promise<HttpResponse>;
}

/** What a caller can set for one call of an operation. */
export interface CallOptions extends Partial<HttpRequest> {
  query?: Query;
}

interface ServiceRequest {
  method: string;
  /** The path below the service's address. It may have a query of its own. */
  path: string;
  query?: Query;
  headers?: Record<string, string>;
  body?: unknown;
  options?: CallOptions;
}

export interface RequesterParams {
  service: string;
  version?: string;
  cloud?: string;
  stage?: string;
  /** The complete address, instead of one made from service, version, cloud and stage. */
  url?: string;
  http?: Transport;
  hostCache?: HostCache;
  /** Uses the hosts that are known already, but never fetches them. */
  noCacheFetch?: boolean;
}

export interface ServiceHostRecord {
  name: string;
  host: string;
}

/** The hosts of the services, as the platform's director names them. */
export class HostCache {
  http?: Transport;
  directorBaseUrl: string;
  serviceHostCache?: Map<string, string>;
  #lookup?: Promise<void>;

  constructor({ http, directorUrl, cloud }: { http?: Transport; directorUrl?: string; cloud?: string } = {}) {
    this.http = http ?? Config.httpService;
    this.directorBaseUrl =
      directorUrl ?? Config.createServiceUrl({ service: 'director', version: '2018-07-01', cloud });
  }

  async getServiceHost({ service, noCacheFetch }: { service: string; noCacheFetch?: boolean }) {
    if (!this.serviceHostCache && !noCacheFetch) {
      this.#lookup ??= this.#fill().finally(() => (this.#lookup = undefined));
      await this.#lookup;
    }
    return this.serviceHostCache?.get(service);
  }

  /**
   * Gives undefined if the director doesn't answer: the default addresses are then used, and the next call asks
   * again.
   */
  async getServiceHosts(): Promise<ServiceHostRecord[] | undefined> {
    try {
      const url = `${this.directorBaseUrl}/services?$filter=rank eq 1`;
      const { body } = await inTime(this.http!.request({ method: 'GET', url }));
      return Utils.getItemsFromCollection(body as ItemCollection<ServiceHostRecord>);
    } catch {
      return undefined;
    }
  }

  async #fill(): Promise<void> {
    const hosts = await this.getServiceHosts();
    if (hosts) this.serviceHostCache = new Map(hosts.map(({ name, host }) => [name, host]));
  }
}

/** Sends an operation's requests to the address of its service. */
export class ServiceRequester {
  service: string;
  version: string;
  noCacheFetch: boolean;
  isFixedUrl: boolean;
  baseUrl: string;
  http?: Transport;
  hostCache?: HostCache;

  constructor(params: RequesterParams) {
    const { cloud, stage } = params;
    this.service = params.service.toLowerCase();
    this.version = params.version || '2017-09-01';
    this.noCacheFetch = params.noCacheFetch ?? false;
    this.isFixedUrl = Boolean(params.url || asHostPart(stage) || asHostPart(Config.stage));
    this.baseUrl =
      params.url || Config.createServiceUrl({ service: this.service, version: this.version, cloud, stage });
    this.http = params.http ?? Config.httpService;
    this.hostCache = params.hostCache ?? Config.hostCache;
  }

  async request({ method, path, query, headers, body, options = {} }: ServiceRequest): Promise<HttpResponse> {
    const request: HttpRequest = {
      url: requestAddress(await this.#baseUrl(), path, query, options.query),
      method,
      ...options,
      headers: { ...headers, ...options.headers },
    };
    if (body) request.body = body;
    return this.http!.request(request);
  }

  async #baseUrl(): Promise<string> {
    if (this.isFixedUrl) return this.baseUrl;
    const { service, noCacheFetch } = this;
    const host = asHost(await this.hostCache?.getServiceHost({ service, noCacheFetch }));
    return host ? `https://${host}/${this.version}` : this.baseUrl;
  }
}
