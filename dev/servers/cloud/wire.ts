import type { IncomingHttpHeaders } from 'node:http';
import type { Grant } from './tokens.ts';

/** A request to a service. Host, version and token have been checked. */
export interface Call {
  method: string;
  /** The path below the version. */
  path: string;
  query: URLSearchParams;
  headers: IncomingHttpHeaders;
  body: Buffer;
  /** The token's owner. Not to be used by routes that need no token. */
  caller: Grant;
  /** The path with its version, for links. */
  self: string;
  /** The address by which the client reaches the service. */
  address: string;
}

/**
 * A record as it leaves the platform: without what clients take for granted, and with finer times than theirs. The
 * state itself has neither.
 */
export function written(record: unknown): string {
  return JSON.stringify(record, (name, value) => {
    if (name === 'conversationVisibility' && value === 'VISIBLE') return undefined;
    if (name === 'stream' && !value) return undefined;
    if (name === '_embedded' && value?.items?.length === 0) return undefined;
    if (name === 'createdOn' || name === 'modifiedOn') return String(value).replace(/(\.\d{3})Z$/, '$14567Z');
    return name === 'lastReadMessageDate' ? String(value).replace(/(\.\d{3})Z$/, '$1+00:00') : value;
  });
}

/** An answer with another status than 200, or that is no JSON. */
export class Reply {
  status: number;
  body: unknown;
  headers: Record<string, string>;

  constructor(status: number, body?: unknown, headers: Record<string, string> = {}) {
    this.status = status;
    this.body = body;
    this.headers = headers;
  }
}

/** Ends a request with an error, in the form that all services use. */
export class Refusal extends Error {
  status: number;

  constructor(status: number, name: string, message: string) {
    super(message);
    this.status = status;
    this.name = name;
  }
}

export const created = (record: unknown) => new Reply(201, record);
export const done = new Reply(204);
export const notFound = (what: string) => new Refusal(404, `${what}NotFound`, `${what} does not exist`);
export const badRequest = (message: string) => new Refusal(400, 'BadRequest', message);

export function jsonOf(call: Call): Record<string, any> {
  try {
    const value: unknown = JSON.parse(call.body.toString());
    if (value && typeof value === 'object') return value;
  } catch {
    // No JSON: refused below.
  }
  throw badRequest('The body is no JSON record');
}

type Handler = (call: Call, ...ids: string[]) => unknown;

/** The routes of a service by method and path. ":" stands for one segment, which the handler gets decoded. */
export type Routes = Record<string, Handler>;

export function findRoute(
  routes: Routes,
  method: string,
  path: string,
): { name: string; run(call: Call): unknown } | undefined {
  const asked = [method, ...path.split('/').slice(1)];
  for (const [name, handler] of Object.entries(routes)) {
    const wanted = name.replace(' ', '').split('/');
    if (wanted.length !== asked.length || !wanted.every((part, at) => part === ':' || part === asked[at]))
      continue;
    const ids = asked.filter((_, at) => wanted[at] === ':');
    return { name, run: (call) => handler(call, ...ids.map(decodeURIComponent)) };
  }
  return undefined;
}
