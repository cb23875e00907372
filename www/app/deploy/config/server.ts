import { build } from '../../core/build.ts';
import { LOG } from '../../core/log.ts';
import { isMinServer } from '../../server/settings/versions/compare.ts';
import { urlAt } from '../../server/http/server.ts';
import { user } from '../../server/user/state.ts';
import { decryptResponse } from './crypto.ts';
import { configXhr, hostOf, type ConfigAnswer } from './xhr.ts';

/** What the configuration server is asked for, in return for a token. */
const operations = {
  getconfigforuser: { sealedIn: 'config', unknownToken: 'configtoken not found', namesClient: true },
  getTokenAndUrl: { sealedIn: 'tokenAndUrl', unknownToken: 'token not found', namesClient: false },
};

export interface ServerReply {
  answer: Record<string, unknown> | null;
  /** 0 when the server can't be reached. */
  status: number;
  /** The address that holds the token, as all servers know it. */
  url: string;
}

/** Newer servers take the token in a header only, and seal their answers. */
let isNewer = true;
const FIRST_NEWER = '9.2';

/** Asks the server whose host the address names. Falls back to the older form of the request. */
export async function askConfigServer(
  operation: keyof typeof operations,
  address: string,
  token: string,
  signal?: AbortSignal,
): Promise<ServerReply> {
  const serverVersion = user.versions?.serverVersion;
  if (serverVersion) isNewer = isMinServer(FIRST_NEWER, serverVersion);

  const { sealedIn, unknownToken, namesClient } = operations[operation];
  // In development the page's own server passes everything on.
  const host = build.browser && build.debug ? location.host : hostOf(address);
  if (!host) return { answer: null, status: 0, url: '' };
  const base = urlAt(host, `/jxrapi/v1/${operation}`);
  const url = `${base}/${encodeURIComponent(token)}`;
  const { appVersionMajor, appVersionMinor, appVersionPoint } = build;
  const query = namesClient ? `?version=${appVersionMajor}.${appVersionMinor}.${appVersionPoint}` : '';
  const isRefused = (answer: ServerReply['answer']) => !answer || answer.error === unknownToken;

  const open = ({ value, request }: ConfigAnswer) =>
    value?.[sealedIn] && value.nonce
      ? decryptResponse(
          value[sealedIn],
          `v1/${operation}`,
          request.getResponseHeader('Date'),
          token,
          value.nonce,
        )
      : value;
  const reply = await configXhr((isNewer ? base : url) + query, { auth: `Bearer ${token}`, signal });
  const { status } = reply.request;
  const answer = open(reply);
  if (!isNewer || !status || !isRefused(answer)) return { answer, status, url };

  LOG.i(
    'deployu',
    `${operation}: ${host} refused the newer form with status ${status}, trying the older one`,
  );
  const older = await configXhr(url + query, { signal });
  if (!isRefused(older.value)) isNewer = false;
  return { answer: older.value, status: older.request.status, url };
}
