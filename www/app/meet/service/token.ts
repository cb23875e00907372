import { send } from '../../core/bus.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { reportException } from '../../core/namespace.ts';
import { DATASTORE } from '../../store/datastore.ts';
import { bridgePost, bridgeRequest, offered } from './bridged.ts';
import { service } from './state.ts';

const TAG = 'davavaservice';

export interface ServiceToken {
  data?: { access_token?: unknown; expires_in?: number };
}

let renewal: Promise<string> | undefined;

export function oauthKey(): string {
  return service.token;
}

/** Asks for the current token; with force, for a new one. After a failure the old one stays. */
export function refreshOauthToken(force = false): Promise<string> {
  renewal ??= renew(force).finally(() => (renewal = undefined));
  return renewal;
}

async function renew(force: boolean): Promise<string> {
  LOG.d(TAG, `refreshOauthToken(force: ${force})`);
  try {
    const answer = await fetchToken(force);
    const { access_token: token, expires_in: lifetime } = answer?.data ?? {};
    if (typeof token !== 'string' || !token) throw new Error('The answer holds no token');
    const isNew = token !== service.token;
    LOG.d(
      TAG,
      isNew ? `Acquired a new valid token, expires in ${lifetime} s` : 'The token is the current one',
    );
    service.token = token;
    DATASTORE.replaceDavavaToken(answer).catch(reportException);
    if (isNew) send('channelTokenRenewed');
    return token;
  } catch (error) {
    LOG.e(TAG, `Failed to renew the token, the old one stays in use: ${error}`);
    throw error;
  }
}

async function fetchToken(force: boolean): Promise<ServiceToken | undefined> {
  if (kivo.app.launchedWithoutServer) return (await DATASTORE.getDavavaData()).token;
  const path = 'channels/token';
  return offered(
    force ? bridgePost(path, null, 'DavavaCreateToken') : bridgeRequest(path, 'DavavaQueryToken'),
  );
}
