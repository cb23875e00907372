import { build } from '../../core/build.ts';
import { slots } from '../../core/slots.ts';

export function newRequest(): XMLHttpRequest {
  return slots.PLATFORM_PLUGIN?.newRequest?.() ?? new XMLHttpRequest();
}

/** The address of the platform's local proxy, where the build uses one. */
let proxy: Promise<string | undefined> | undefined;

/** Settles once the request is open. Headers and body come after that. */
export async function openXHR(
  request: XMLHttpRequest,
  method: string,
  url: string,
  async = true,
  user?: string,
  password?: string,
): Promise<void> {
  // Without a proxy nothing is waited for.
  const base = build.useProxyServer ? await (proxy ?? restartProxyServer()) : undefined;
  const address = base ? `${base}?url=${encodeURIComponent(url)}` : url;
  request.open(method, address, async, user ?? null, password ?? null);
  // Firefox reads an answer that names no type as XML, and complains where it is none. Nobody may ask that of a
  // request that blocks.
  if (async) request.responseType ||= 'text';
}

/** Settles when the request has ended in whatever way; status 0 stands for no answer. The signal aborts it. */
export function sendXHR(request: XMLHttpRequest, body?: string, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    signal?.throwIfAborted();
    const abort = () => request.abort();
    signal?.addEventListener('abort', abort);
    request.onloadend = () => {
      signal?.removeEventListener('abort', abort);
      resolve();
    };
    request.send(body);
  });
}

export async function restartProxyServer(): Promise<string | undefined> {
  if (!build.useProxyServer) return undefined;
  const start = (proxy = Promise.resolve(slots.PLATFORM_PLUGIN?.startProxyServer()));
  start.catch(() => {
    // The next request tries again.
    if (proxy === start) proxy = undefined;
  });
  return start;
}
