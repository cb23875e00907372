import { log } from '../log.ts';
import { HttpStatus } from '../model/constants.ts';
import { recordOf } from '../model/outside.ts';
import { hostBuild } from '../settings.ts';
import { compareClocks } from './clock.ts';

/** How long to wait for a provider's answer, in ms. */
const patience = 30_000;

/** A refusal by HTTP status. It has nothing of the request, since failures are logged. */
export class HttpFailure extends Error {
  readonly status: number;
  readonly body: Record<string, unknown>;

  constructor(status: number, text = '') {
    super(status ? `The provider answered with status ${status}` : 'The provider is not reachable');
    this.status = status;
    this.body = readBody(text);
  }
}

export interface ProviderRequest {
  method?: 'GET' | 'POST' | 'DELETE';
  headers: Record<string, string>;
  body?: string | object;
  signal?: AbortSignal | undefined;
}

/** Sends a request with the provider's credentials. Only over TLS, and redirects are not followed. */
export async function send(url: string, request: ProviderRequest): Promise<string> {
  const { method = 'POST', headers, body, signal } = request;
  const address = new URL(url, document.baseURI);
  const isDebugPage = hostBuild().debug && location.protocol === 'http:';
  if (address.protocol !== 'https:' && !isDebugPage) throw new Error('The provider’s address is not https');
  signal?.throwIfAborted();

  const running = new AbortController();
  signal?.addEventListener('abort', () => running.abort(), { signal: running.signal });
  const timer = setTimeout(() => running.abort(), patience);
  try {
    const response = await fetch(address, {
      method,
      headers: { ...(body && { 'Content-Type': 'application/json' }), ...headers },
      body: typeof body === 'object' ? JSON.stringify(body) : (body ?? null),
      redirect: 'error',
      signal: running.signal,
    });
    const text = await response.text();
    compareClocks(response.headers.get('Date'));
    if (!response.ok) throw new HttpFailure(response.status, text);
    return text;
  } catch (cause) {
    signal?.throwIfAborted();
    const failure = cause instanceof HttpFailure ? cause : new HttpFailure(HttpStatus.NotReachable);
    log.error('[RayBaumHttpInterceptor]:', JSON.stringify({ host: address.host, status: failure.status }));
    throw failure;
  } finally {
    clearTimeout(timer);
    // Removes the listener from the caller's signal, which outlives this request.
    running.abort();
  }
}

export async function sendForJson(url: string, request: ProviderRequest): Promise<Record<string, unknown>> {
  const text = await send(url, request);
  try {
    return recordOf(JSON.parse(text));
  } catch {
    throw new Error('The answer is no JSON');
  }
}

export function bearer(token: string | null | undefined): Record<string, string> {
  return token ? { Authorization: `Bearer ${token}` } : {};
}

/** The content of the provider's refusal. */
export const bodyOf = (failure: unknown): Record<string, unknown> =>
  failure instanceof HttpFailure ? failure.body : {};

function readBody(text: string): Record<string, unknown> {
  try {
    return recordOf(JSON.parse(text));
  } catch {
    return {};
  }
}
