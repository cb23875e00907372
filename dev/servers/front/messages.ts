import type { IncomingHttpHeaders } from 'node:http';

/** A request as the servers see it. */
export interface Incoming {
  method: string;
  /** Scheme, host and port that the client has used. Links in answers begin with it. */
  origin: string;
  /** The host without its port. */
  host: string;
  path: string;
  query: URLSearchParams;
  headers: IncomingHttpHeaders;
  body: string;
  /** The body as bytes, for forms with files. */
  bytes: Buffer;
}

export interface Answer {
  /** By default 200. */
  status?: number;
  headers?: Record<string, string>;
  body?: string | Buffer;
}

export function json(value: unknown, status = 200): Answer {
  return { status, headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(value) };
}

/** A refusal with its HTTP status and the reason in words. */
export class Refusal extends Error {
  readonly status: number;

  constructor(status: number, message: string) {
    super(message);
    this.status = status;
  }
}

/** Parses a JSON body. If it is invalid, the request is refused. */
export function parse<T = Record<string, unknown>>(text: string): T {
  try {
    return JSON.parse(text) as T;
  } catch {
    throw new Refusal(400, 'The body is no JSON');
  }
}
