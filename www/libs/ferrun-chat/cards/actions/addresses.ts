// What a card may have opened, dialled or requested, and who gets the reader's token. Any member can write a card.
import { outsideSchemes } from '../../../../host/outside-schemes.ts';
import { absolute } from '../../message-item/content/links.ts';

export const linkAddress = (url: unknown): string | undefined =>
  absolute(url, ...outsideSchemes) && (url as string).trim();

/** The "tel:" address of a number. None for what is no number. */
export function dialAddress(number: string): string | undefined {
  const address = /^tel:/i.test(number) ? number : `tel:${number}`;
  const [digits = '', ...parameters] = address.slice('tel:'.length).split(';');
  const isNumber =
    /\d/.test(digits) &&
    /^[\d +*#,().-]+$/.test(digits) &&
    parameters.every((parameter) => /^(?:[a-z-]+=[\w+.-]+|[\d +*#,().-]*)$/i.test(parameter));
  return isNumber ? address : undefined;
}

export interface Platform {
  /** The services lie below it. It may hold a port. */
  apiDomain: string;
  /** Of a debug page: its own origin, and the address below which it finds the services. */
  debug?: { origin: string; localCloud: string } | undefined;
}

export interface WebhookTarget {
  url: URL;
  getsToken: boolean;
  /** With the token, a request there acts as the reader: on their conversations, their account, their recordings. */
  needsConsent: boolean;
}

const personalServices = /^(authentication|admin|chat|notifications|presence|media)(-|$)/;

/** None for an address to which no card may send. */
export function webhookTarget(address: unknown, platform: Platform): WebhookTarget | undefined {
  const url = absolute(address, 'https:', 'http:');
  if (!url || url.username || url.password) return undefined;
  if (url.protocol === 'http:' && url.origin !== platform.debug?.origin) return undefined;
  const service = serviceAt(url, platform);
  return { url, getsToken: service !== undefined, needsConsent: personalServices.test(service ?? '') };
}

/** The name of the platform's service, with its stage; empty for the domain itself, none outside the platform. */
function serviceAt({ href, host, protocol }: URL, { apiDomain, debug }: Platform): string | undefined {
  if (debug?.localCloud && href.startsWith(debug.localCloud))
    return href.slice(debug.localCloud.length).split('/')[0];
  if (protocol !== 'https:') return undefined;
  const domain = new URL(`https://${apiDomain}`).host;
  if (host === domain) return '';
  return host.endsWith(`.${domain}`) ? host.split('.')[0] : undefined;
}

/** A peer's id as one segment of a path. None for those that would lead out of it. */
export const pathSegment = (id: string): string | undefined =>
  ['', '.', '..'].includes(id) ? undefined : encodeURIComponent(id);
