import { isDesktopHost } from '../../core/bridge/shell.ts';
import { isPlainPage } from '../../core/build.ts';

/** The address of the account's client service server, and the Authorization value for it. Empty before a login. */
export const server = {
  host: '',
  auth: '',
  /** When something last came from there, in ms since 1970. */
  answeredAt: 0,
};

/** In a browser, a debug page that was loaded over http also asks over http. */
function scheme(): string {
  return isPlainPage() && !isDesktopHost() ? 'http' : 'https';
}

export function urlAt(host: string, path: string): string {
  return `${scheme()}://${host}${path}`;
}

export function makeUrl(path: string): string {
  return urlAt(server.host, path);
}

export const SERVLET = '/kvt/json/JsonServlet';
export const WEB_CLIENT = '/kvt/webclient/';

/**
 * The account's credential if this address may have it, else the empty text. Only its own server may, and no
 * route that is open to everybody.
 */
export function credentialFor(url: string): string {
  if (!server.auth || !URL.canParse(url)) return '';
  const { origin, pathname } = new URL(url);
  const isOwn = origin === new URL(makeUrl('/')).origin;
  return isOwn && !pathname.startsWith('/kvt/unauth/') ? server.auth : '';
}
