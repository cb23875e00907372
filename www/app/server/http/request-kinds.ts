import { numberAndPin } from '../user/mailbox-credentials.ts';
import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { fromJson } from '../../core/utils/records.ts';
import { USER } from '../user/index.ts';
import { ErrorResponseError } from '../errors.ts';
import { openXHR } from './open.ts';
import { credentialFor, makeUrl, server, SERVLET, urlAt, WEB_CLIENT } from './server.ts';
import { parseXml } from './xml.ts';

/** How long the HTTP client itself waits for most replies, in ms. */
const TRANSFER_TIME = 20_000;

/** A request to a server: how it is addressed, headed and filled, and how its reply is read. */
export abstract class ServerRequest<Value = unknown> {
  /** Names the request in log lines. */
  abstract readonly callName: string;
  method = 'POST';
  /** The path on the account's server. Which server that is, is decided when the request leaves. */
  path = '';
  /** The full address of a request to another server. */
  uri: string | undefined;
  /** The Authorization value. If the caller gives none, the account's is taken when the request leaves. */
  auth = '';
  contentType = 'application/json';
  body: string | FormData | undefined;
  /** Names the request in the usage metrics. */
  counter: string | undefined;
  /** How long the request may take, in ms. 0 leaves that to the queue. */
  timeout = 0;
  /** When the body had been sent, in ms since 1970. */
  sentTime = 0;

  /** Reads a reply of status 200 to 299; throws a server error when it reports one. */
  abstract completed(request: XMLHttpRequest): Value;

  toString(): string {
    return this.callName;
  }

  address(): string {
    return this.uri ?? makeUrl(this.path);
  }

  /** Additional headers for a request to this address. */
  protected headers(_url: string): Record<string, string> {
    return {};
  }

  async send(request: XMLHttpRequest, signal: AbortSignal): Promise<void> {
    if (!this.uri && !server.host) throw new Error(`No server is known for ${this.callName}`);
    // Decided once, as the account may change its server before the request is open.
    const url = this.address();
    this.auth ||= credentialFor(url);
    const headers = {
      ...(this.auth && { Authorization: this.auth }),
      ...(typeof this.body === 'string' && { 'Content-type': this.contentType }),
      ...(build.disableXhrCaching && { 'Cache-control': 'no-cache', Pragma: 'no-cache' }),
      ...this.headers(url),
    };
    if (build.debug) LOG.d('comms', `REST request to ${this.method} ${url}`);
    await openXHR(request, this.method, url);
    if (signal.aborted) return;
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value);
    request.timeout = this.timeout;
    request.send(this.body);
    this.sentTime = Date.now();
  }
}

/** A reply of the JSON servlet. */
export interface Reply<Result = unknown> {
  result?: Result;
}

/** An operation of the server's JSON servlet. */
export class RestRequest extends ServerRequest {
  readonly callName: string;

  constructor(callName: string, body: string | undefined, path = SERVLET) {
    super();
    this.callName = callName;
    this.path = path;
    this.body = body;
  }

  override send(request: XMLHttpRequest, signal: AbortSignal): Promise<void> {
    if (build.debug) LOG.d('comms', `${this} ${this.body}`);
    return super.send(request, signal);
  }

  completed(request: XMLHttpRequest): unknown {
    return readJson(request, `REST call: error returned by ${this.callName}`);
  }

  override toString(): string {
    return `REST: ${this.callName}`;
  }
}

/** The servlet's body, in ASCII: all other characters are escaped. */
export function servletBody(className: string, method: string, req: object): string {
  return JSON.stringify({ class: className, method, req }).replace(
    /[\u0080-\uffff]/g,
    (letter) => `\\u${letter.charCodeAt(0).toString(16).padStart(4, '0')}`,
  );
}

/** A request that the server passes on to the Davava service. */
export class DavavaRequest extends RestRequest {
  constructor(path: string, method: string, body: unknown) {
    super('davava call', method === 'GET' ? undefined : asText(body), path);
    this.method = method;
  }
}

/** A path that begins so leads to the program beside the desktop client that knows the local network. */
const NETWORK_HELPER = 'networkHelperURL';

/** A REST route, on the account's server or on the given one. */
export class XhrRequest extends ServerRequest {
  readonly callName = 'XhrRequest';
  override timeout = TRANSFER_TIME;

  constructor(path: string, method = 'GET', host?: string, body?: unknown, contentType = 'application/json') {
    super();
    this.path = path;
    this.method = method;
    this.body = asText(body);
    this.contentType = contentType;
    if (path.startsWith(NETWORK_HELPER)) this.uri = build.settings.networkHelper.logs;
    else if (path.startsWith('https://')) this.uri = path;
    else if (host) this.uri = urlAt(host, path);
  }

  completed(request: XMLHttpRequest): unknown {
    if (this.path.startsWith(NETWORK_HELPER)) return decoded(request);
    return readJson(request, `XhrRequest.completed() error returned by ${this.path}`);
  }

  override toString(): string {
    return `XhrRequest(${this.method}): ${this.path}`;
  }
}

/** A SOAP command. Its reply is the named element, or the whole document. */
export class SoapRequest extends ServerRequest<Element | Document | undefined> {
  readonly callName = 'SoapRequest';
  override contentType = 'text/xml; charset=utf-8';
  override timeout = TRANSFER_TIME;
  readonly responseObject: string | undefined;

  constructor(path: string, body: string | Document, responseObject?: string) {
    super();
    this.path = path;
    this.body = typeof body === 'string' ? body : new XMLSerializer().serializeToString(body);
    this.responseObject = responseObject;
  }

  completed(request: XMLHttpRequest): Element | Document | undefined {
    const text = decoded(request);
    const document = text ? parseXml(text) : undefined;
    if (!this.responseObject) return document;
    // By the local name, as servers differ in prefixes and namespaces.
    const element = document?.getElementsByTagNameNS('*', this.responseObject)[0];
    if (element) return element;
    const fault = text ? 'missing response object' : 'error';
    LOG.e('comms', `SoapRequest.completed() ${fault} returned by ${this.path}:  ${text}`);
    throw new ErrorResponseError(text);
  }

  override toString(): string {
    return `SoapRequest() ${this.path} -> ${this.body}`;
  }
}

/** A service for web clients, from before servers had REST routes. Its reply is the bare text. */
export class WebRequest extends ServerRequest<string> {
  readonly callName = 'WebRequest';
  readonly service: string;

  constructor(service: string, body: unknown, base?: string) {
    super();
    this.service = service;
    this.path = WEB_CLIENT + service;
    this.uri = base && base + service;
    this.body = body === undefined ? undefined : JSON.stringify(body);
  }

  completed(request: XMLHttpRequest): string {
    return request.responseText;
  }

  protected override headers(url: string): Record<string, string> {
    const { tenant } = USER.account;
    const [voiceMailbox, vmPassword] = numberAndPin();
    // The mailbox's PIN is sent only to the server that has the mailbox.
    const hasMailbox = voiceMailbox && vmPassword && credentialFor(url);
    return {
      ...(hasMailbox ? { 'X-Vorlund-Qxm-Authorization': `${voiceMailbox}:${vmPassword}` } : undefined),
      ...(tenant ? { 'X-Vorlund-Tenant': String(tenant) } : undefined),
    };
  }

  override toString(): string {
    return `WEB: ${this.service}`;
  }
}

/** Uploads a form for developers. */
export class FormRequest extends ServerRequest<void> {
  readonly callName = 'FormRequest';
  override uri: string = build.settings.formAddress;

  constructor(form: FormData) {
    super();
    this.body = form;
  }

  completed(): void {}
}

function asText(body: unknown): string | undefined {
  return typeof body === 'string' ? body : JSON.stringify(body);
}

/** The reply's text. Some servers percent-encode it. */
function decoded({ responseText: text }: XMLHttpRequest): string {
  return text.startsWith('%') ? decodeURIComponent(text.replaceAll('+', ' ')) : text;
}

/** Parses a reply. Even with status 200 it may report an error. */
function readJson(request: XMLHttpRequest, errorLine: string): unknown {
  const text = decoded(request);
  if (!text) return undefined;
  const reply = fromJson(text);
  if (reply === undefined) throw new SyntaxError('The reply is no JSON');
  if (!reportsError(Object(reply))) return reply;
  const line = `${errorLine}:  ${text}`;
  LOG.e('comms', line);
  kivo.log(LOG.hideSecrets(line));
  throw new ErrorResponseError(reply);
}

function reportsError(reply: Record<string, unknown>): boolean {
  return 'apperror' in reply || 'servererror' in reply || reply.status === 'Login failed';
}
