import { AsyncLocalStorage } from 'node:async_hooks';
import type { IncomingMessage } from 'node:http';

/** The host that the present request has named. */
export const askedHost = new AsyncLocalStorage<string | undefined>();

/** The service and the path to which a request goes. */
export interface Place {
  service: string;
  /** Path and query below the service's address, unchanged. */
  url: string;
  /** The address by which the client reaches this service. */
  address: string;
}

const local = /^\/cloud\/([\w-]+)(\/.*)$/;

/**
 * Finds out where a request goes. The host names the service: "chat.dev.<domain>" is the chat service of the
 * tenant "dev". A page that was loaded over http can't use such hosts: it asks its own one, and the service is a
 * part of the path.
 */
export function placeOf({ url = '/', headers: { host = '' } }: IncomingMessage): Place {
  const [, service, rest] = local.exec(url) ?? [];
  if (service) return { service, url: rest!, address: `http://${host}/cloud/${service}` };
  return { service: host.split('.')[0]!, url, address: `https://${host}` };
}

/**
 * Replaces addresses in the text by those of the given host: a page that was loaded over http only loads pictures
 * from there.
 */
export const asReachedBy = (host: string | undefined, text: string): string =>
  host ? text.replace(/http:\/\/[^/"]+(?=\/cloud\/)/g, `http://${host}`) : text;

/** Whether a request is for the platform at all. */
export const isForCloud = (request: IncomingMessage, domain: string): boolean =>
  local.test(request.url ?? '') || Boolean(request.headers.host?.replace(/:\d+$/, '').endsWith(`.${domain}`));
