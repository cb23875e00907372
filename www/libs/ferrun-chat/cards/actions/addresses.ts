// What a card may have opened or requested, and who gets the reader's token. Any member can write a card.
import { dialAddress } from '../../../../host/dial-address.ts';
import { outsideSchemes } from '../../../../host/outside-schemes.ts';
import { absolute } from '../../message-item/content/links.ts';

export function linkAddress(url: unknown): string | undefined {
  const parsed = absolute(url, ...outsideSchemes);
  const address = parsed && (url as string).trim();
  return parsed?.protocol === 'tel:' ? dialAddress(address!) : address;
}

export interface Platform {
  /** The domain below which the platform's services lie. It may hold a port. */
  apiDomain: string;
  /** Only in a debug page: its own origin, and the address below which it finds the services. */
  debug?: { origin: string; localCloud: string } | undefined;
}

export interface WebhookTarget {
  url: URL;
  getsToken: boolean;
  /** Whether the user must agree first. Such a request bears their token, and acts in their name. */
  needsConsent: boolean;
}

/**
 * The only platform paths that need no consent: the workflow webhooks made for cards. With ".." behind an escaped
 * slash, a path could leave that folder.
 */
const cardsOwn = /^workflow(-[^/]*)?\/([\d-]+\/)?webhooks\/(?!.*(\.|%2[eE]){2})/;

/** Checks where a card wants to send. Undefined for an address to which no card may send. */
export function webhookTarget(address: unknown, platform: Platform): WebhookTarget | undefined {
  const url = absolute(address, 'https:', 'http:');
  if (!url || url.username || url.password) return undefined;
  if (url.protocol === 'http:' && url.origin !== platform.debug?.origin) return undefined;
  const path = platformPath(url, platform);
  const getsToken = path !== undefined;
  return { url, getsToken, needsConsent: getsToken && !cardsOwn.test(path) };
}

/** The name of the platform's service, with its stage, and the path there. None outside the platform. */
function platformPath(
  { href, host, pathname, protocol }: URL,
  { apiDomain, debug }: Platform,
): string | undefined {
  if (debug?.localCloud && href.startsWith(debug.localCloud)) return href.slice(debug.localCloud.length);
  if (protocol !== 'https:') return undefined;
  const domain = new URL(`https://${apiDomain}`).host;
  if (host === domain) return pathname;
  return host.endsWith(`.${domain}`) ? host.split('.')[0] + pathname : undefined;
}

/** A peer's id as one segment of a path. None for those that would lead out of it. */
export const pathSegment = (id: string): string | undefined =>
  ['', '.', '..'].includes(id) ? undefined : encodeURIComponent(id);
