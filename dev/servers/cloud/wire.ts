import type { IncomingHttpHeaders } from 'node:http';
import type { Grant } from './tokens.ts';

/** One request to a service, after host, version and token were checked. */
export interface Call {
  method: string;
  /** Below the version. */
  path: string;
  query: URLSearchParams;
  headers: IncomingHttpHeaders;
  body: Buffer;
  /** Whose token came along. Routes that need none must not ask. */
  caller: Grant;
  /** The path with its version, as links name it. */
  self: string;
  /** How the client reaches the service. */
  address: string;
}

/** An answer other than 200 with a JSON value. */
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

/** Ends a request with an error body as all services give it. */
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
    // Refused below.
  }
  throw badRequest('The body is no JSON record');
}

type Handler = (call: Call, ...ids: string[]) => unknown;

/** A service's routes by method and path; ":" stands for one segment, which the handler gets decoded. */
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
