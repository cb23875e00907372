import { build } from '../../core/build.ts';
import { LOG } from '../../core/log.ts';
import { convertUPN } from '../../server/basic-auth.ts';
import { COMMS } from '../../server/http/index.ts';
import { urlAt } from '../../server/http/server.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { asText, isTrue } from '../../core/utils/records.ts';

/** How a user signs in, as the server tells it. */
export interface WzAuthStatus {
  /** The cloud platform knows the user. */
  status: boolean;
  /** 1: the user signs in there. 4: the login name is another one, `username`. */
  error_code: number;
  email?: string;
  username?: string;
  /** The name by which a directory knows the user. */
  loginid?: string;
  accountId?: string;
  /** "ZAM" for a user with a password on this server. */
  auth_provider?: string;
}

const TIMEOUT_MS = 20_000;

/** Asks the server how a user signs in. Null when its answer can't be read, undefined when there is none. */
export async function checkUserAuthorization(
  user: string,
  server: string,
  timeout = TIMEOUT_MS,
): Promise<WzAuthStatus | null | undefined> {
  SETTINGS.setUPN();
  SETTINGS.setAccountId();
  const request = COMMS.newRequest();
  const uncached = build.browser ? `?cacheoverride=${Math.random()}` : '';
  try {
    await COMMS.openXHR(request, 'POST', urlAt(server, `/kvt/v1/wzauthstatus${uncached}`));
    request.timeout = timeout;
    request.setRequestHeader('Content-Type', 'application/x-www-form-urlencoded');
    await COMMS.sendXHR(request, `username=${encodeURIComponent(convertUPN(user))}`);
    return read(JSON.parse(request.responseText));
  } catch {
    LOG.w('deployu', `checkUserAuthorization: no answer that can be read, status ${request.status}`);
    return request.status ? null : undefined;
  }
}

/** Reads the server's answer. Its texts may come as numbers, and its flag as a text. */
function read(answer: Record<string, unknown> | null): WzAuthStatus | null {
  if (typeof answer !== 'object' || answer === null) return null;
  const texts = ['email', 'username', 'loginid', 'accountId', 'auth_provider']
    .map((name) => [name, asText(answer[name])])
    .filter(([, value]) => value);
  return {
    status: isTrue(answer.status),
    error_code: Number(answer.error_code),
    ...Object.fromEntries(texts),
  };
}

/** Whether the answer sends the user to the cloud platform's own page. */
export function isCloudUser(
  answer: WzAuthStatus | null | undefined,
): answer is WzAuthStatus & { email: string } {
  return answer?.status === true && answer.error_code === 1 && Boolean(answer.email);
}
