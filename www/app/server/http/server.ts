import { isDesktopHost } from '../../core/bridge/shell.ts';
import { isPlainPage } from '../../core/build.ts';

/** The account's client service server, and the Authorization value that it takes. Empty before a login. */
export const server = { host: '', auth: '' };

/** A browser's debug page that came over plain http asks over plain http too. */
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

/** The account's credential, for an address that may have it: only its own server's, and no open route there. */
export function credentialFor(url: string): string {
  if (!server.auth || !URL.canParse(url)) return '';
  const { origin, pathname } = new URL(url);
  const isOwn = origin === new URL(makeUrl('/')).origin;
  return isOwn && !pathname.startsWith('/kvt/unauth/') ? server.auth : '';
}
