import { build } from '../../core/build.ts';
import { slots } from '../../core/slots.ts';

export function newRequest(): XMLHttpRequest {
  return slots.PLATFORM_PLUGIN?.newRequest?.() ?? new XMLHttpRequest();
}

/** The address of the platform's local proxy, where the build uses one. */
let proxy: Promise<string | undefined> | undefined;

/** Opens the request and settles then. Set headers and send the body only after that. */
export async function openXHR(
  request: XMLHttpRequest,
  method: string,
  url: string,
  async = true,
  user?: string,
  password?: string,
): Promise<void> {
  // Without a proxy, the request opens in the same turn.
  const base = build.useProxyServer ? await (proxy ?? restartProxyServer()) : undefined;
  const address = base ? `${base}?url=${encodeURIComponent(url)}` : url;
  request.open(method, address, async, user ?? null, password ?? null);
  // Firefox reads an answer without a type as XML, and complains if it is none. A blocking request must not set
  // this.
  if (async) request.responseType ||= 'text';
}

/**
 * Settles when the request has ended, however it ended. Status 0 means that there was no answer. The signal
 * aborts it.
 */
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
    // The next request tries again to start the proxy.
    if (proxy === start) proxy = undefined;
  });
  return start;
}
