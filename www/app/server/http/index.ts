import { roof } from '../../core/roof.ts';
import { Locale } from '../../core/locale.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { slots } from '../../core/slots.ts';
import { makeBasicAuth } from '../basic-auth.ts';
import {
  DavavaRequest,
  FormRequest,
  RestRequest,
  servletBody,
  SoapRequest,
  WebRequest,
  XhrRequest,
} from './request-kinds.ts';
import { newRequest, openXHR, restartProxyServer, sendXHR } from './open.ts';
import { passReset } from './password-reset.ts';
import { checkServerConnection } from './probe.ts';
import { clearQueues, post, type PostOptions } from './queue.ts';
import { makeUrl, server, SERVLET, urlAt, WEB_CLIENT } from './server.ts';
import { handle401ForWZ } from './unauthorised.ts';

interface ServletOptions extends PostOptions {
  req?: object | undefined;
  /** Names the request in the usage metrics. */
  counter?: string | undefined;
  /** The server and the user's credentials, if not the account's own. */
  server?: string | undefined;
  user?: string | undefined;
  pass?: string | undefined;
  /** The longest wait for the reply, in ms. */
  timeout?: number | undefined;
}

/** Shorter timeouts are ignored, as nearly all requests would fail. In ms. */
const SHORTEST_TIMEOUT = 500;

/** All requests to the client service server go through here. */
export const COMMS = {
  /** Set by the main view while it says that the server is lost. */
  serverConnectionBannerShowing: false,

  newRequest,
  openXHR,
  sendXHR,
  restartProxyServer,
  makeUrl,
  restUri: (): string => makeUrl(SERVLET),
  auth: (): string => server.auth,
  checkServerConnection,
  handle401ForWZ,
  passReset,

  /** The server and credential of all further requests. */
  setServer(host: string, user: string, password: string): void {
    const auth = makeBasicAuth(user, password);
    const isChanged = host !== server.host || auth !== server.auth;
    Object.assign(server, { host, auth });
    if (isChanged) clearQueues();
    slots.PLATFORM_PLUGIN?.setServerUriAndAuth(COMMS.restUri(), auth);
  },

  /** Sets a new credential of the same user. Requests under way go on, as a cloud token changes all day long. */
  setPassword(user: string, password: string): void {
    server.auth = makeBasicAuth(user, password);
    slots.PLATFORM_PLUGIN?.setServerUriAndAuth(COMMS.restUri(), server.auth);
  },

  /** Sends an operation to the JSON servlet. */
  zamRequest(className: string, method: string, options: ServletOptions = {}): Promise<unknown> {
    const { req = {}, counter, server: host, user = '', pass = '', timeout = 0 } = options;
    const request = new RestRequest(`${className}/${method}`, servletBody(className, method, req));
    request.counter = counter;
    if (timeout > SHORTEST_TIMEOUT) request.timeout = timeout;
    if (host) {
      request.uri = urlAt(host, SERVLET);
      request.auth = makeBasicAuth(user, pass);
    }
    return post(request, options);
  },

  request(
    className: string,
    method: string,
    req?: object,
    counter?: string,
    lowPriority?: boolean,
    host?: string,
    user?: string,
    pass?: string,
    bypassConnectionCheck?: boolean,
  ): Promise<unknown> {
    const options = { req, counter, lowPriority, server: host, user, pass, bypassConnectionCheck };
    return COMMS.zamRequest(className, method, options);
  },

  xhrRequest(
    path: string,
    method?: string,
    host?: string,
    body?: unknown,
    contentType?: string,
    lowPriority?: boolean,
    counter?: string,
  ): Promise<unknown> {
    const request = new XhrRequest(path, method, host, body, contentType);
    request.counter = counter;
    return post(request, { lowPriority });
  },

  /** Asks a download server. The address is used as given. */
  xhrRequestForCloudVersion(url: string, method?: string, lowPriority?: boolean): Promise<unknown> {
    const request = new XhrRequest(url, method);
    request.uri = url;
    return post(request, { lowPriority });
  },

  soapRequest(
    path: string,
    body: string | Document,
    responseObject?: string,
    counter?: string,
  ): Promise<Element | Document | undefined> {
    const request = new SoapRequest(path, body, responseObject);
    request.counter = counter;
    return post(request);
  },

  /** Asks a service on the account's server or another one. `host` may also be the full address before the service. */
  webRequest(
    service: string,
    body?: unknown,
    method = 'POST',
    counter?: string,
    contentType = 'application/json',
    lowPriority?: boolean,
    host?: string,
    user = '',
    pass = '',
    urgent?: boolean,
    isFullUrl?: boolean,
  ): Promise<string> {
    const request = new WebRequest(service, body, host && !isFullUrl ? urlAt(host, WEB_CLIENT) : host);
    Object.assign(request, { method, counter, contentType });
    if (host) request.auth = makeBasicAuth(user, pass);
    return post(request, { lowPriority, urgent });
  },

  /** Asks a service at a full address. */
  webServiceRequest(
    service: string,
    body?: unknown,
    method?: string,
    counter?: string,
    contentType?: string,
    lowPriority?: boolean,
    address?: string,
    user?: string,
    pass?: string,
    urgent?: boolean,
  ): Promise<string> {
    LOG.d('WebRTC', `webServiceRequest() ${method} ${address}${service}`);
    return COMMS.webRequest(
      service,
      body,
      method,
      counter,
      contentType,
      lowPriority,
      address,
      user,
      pass,
      urgent,
      true,
    );
  },

  davavaRequest(path: string, method: string, body?: unknown, counter?: string): Promise<unknown> {
    const request = new DavavaRequest(path, method, body);
    request.counter = counter;
    return post(request);
  },

  formRequest(_name: unknown, form: FormData): Promise<void> {
    return post(new FormRequest(form));
  },

  /** The text that tells the user why the app runs without its server. */
  disconnectedMessage(): string {
    const { NoInternetStart, NoServerStart, FerrunChat } = Locale.S;
    const text = kivo.app.launchedWithoutInternet ? NoInternetStart : NoServerStart;
    return roof.Ferrun.getIsEnabled() ? `${text}\n- ${FerrunChat}.` : text;
  },
};
