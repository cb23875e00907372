import { build } from '../../core/build.ts';
import { LOG } from '../../core/log.ts';
import { fromJson, isObject } from '../../core/utils/records.ts';
import { makeBasicAuth } from '../../server/basic-auth.ts';
import { COMMS } from '../../server/http/index.ts';
import { SETTINGS } from '../../server/settings/index.ts';

interface ConfigRequest {
  /** A complete Authorization value. Without one, user name and password are sent, when both are there. */
  auth?: string;
  username?: string;
  password?: string;
  signal?: AbortSignal | undefined;
}

export interface ConfigAnswer {
  /** The record or list in a 200 answer; null when there was none. */
  value: Record<string, unknown> | null;
  /** Its status is 0 when no answer came. */
  request: XMLHttpRequest;
}

const TIMEOUT_MS = 20_000;

/** One question to a deployment server, asked once. Rejects only when the signal ends it. */
export async function configXhr(url: string, options: ConfigRequest = {}): Promise<ConfigAnswer> {
  const { signal } = options;
  const request = COMMS.newRequest();
  try {
    await COMMS.openXHR(request, 'GET', build.browser ? uncached(url) : url);
    request.timeout = TIMEOUT_MS;
    const auth = authorization(options);
    if (auth) request.setRequestHeader('Authorization', auth);
    await COMMS.sendXHR(request, undefined, signal);
  } catch (error) {
    // An address from outside may be none, and the platform's proxy may not start.
    signal?.throwIfAborted();
    LOG.e('deployu', `configXhr() could not ask ${hostOf(url)}: ${(error as Error).name}`);
  }
  signal?.throwIfAborted();
  return { value: request.status === 200 ? parse(request.responseText, url) : null, request };
}

/** The part that may stand in a log: paths and queries hold tokens. */
export function hostOf(url: string): string {
  return /^(?:https?:\/\/)?([\w.:-]+)/i.exec(url)?.[1] ?? '';
}

function uncached(url: string): string {
  return `${url}${url.includes('?') ? '&' : '?'}cacheoverride=${Math.random()}`;
}

function authorization({ auth, username, password }: ConfigRequest): string | undefined {
  if (auth || !username || !password) return auth;
  return makeBasicAuth(SETTINGS.isWZAuthEnable() ? SETTINGS.getPrimaryEmail() : username, password);
}

function parse(text: string, url: string): Record<string, unknown> | null {
  const value = fromJson(text);
  if (value === undefined) {
    LOG.e('deployu', `Unable to parse response: ${text.length} characters from ${hostOf(url)}`);
  }
  return isObject(value) ? value : null;
}
