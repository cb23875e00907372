import { AsyncLocalStorage } from 'node:async_hooks';
import type { IncomingMessage } from 'node:http';

/** The host that the request being answered has named. */
export const askedHost = new AsyncLocalStorage<string | undefined>();

/** Where a request goes within the platform. */
export interface Place {
  service: string;
  /** Path and query below the service's address, as they were written. */
  url: string;
  /** How the client reaches this service. */
  address: string;
}

const local = /^\/cloud\/([\w-]+)(\/.*)$/;

/**
 * The service is named by the host: "chat.dev.<domain>" is the chat service of the tenant "dev". A page that
 * was served over plain http has no such hosts; it asks its own one, with the service as part of the path.
 */
export function placeOf({ url = '/', headers: { host = '' } }: IncomingMessage): Place {
  const [, service, rest] = local.exec(url) ?? [];
  if (service) return { service, url: rest!, address: `http://${host}/cloud/${service}` };
  return { service: host.split('.')[0]!, url, address: `https://${host}` };
}

/** A page that was served over plain http loads pictures from its own host only: addresses there become those for it. */
export const asReachedBy = (host: string | undefined, text: string): string =>
  host ? text.replace(/http:\/\/[^/"]+(?=\/cloud\/)/g, `http://${host}`) : text;

/** Whether a request is for the platform at all. */
export const isForCloud = (request: IncomingMessage, domain: string): boolean =>
  local.test(request.url ?? '') || Boolean(request.headers.host?.replace(/:\d+$/, '').endsWith(`.${domain}`));
