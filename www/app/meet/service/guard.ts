import { Messenger } from '../../core/bus.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { fromJson } from '../../core/utils/records.ts';
import { nullFunc } from '../../core/namespace.ts';
import { user } from '../../server/user/state.ts';
import { autoDismissToast } from '../../widgets/notices/notices.ts';
import { model } from '../channels/state.ts';
import { post, postDelete, request, uploadImage } from './direct.ts';
import { service } from './state.ts';
import { refreshOauthToken } from './token.ts';
import { MEET_MODEL } from '../channel-meets/index.ts';

const TAG = 'davavaservice';
const MOST_ATTEMPTS = 3;

type Kind = 'request' | 'post' | 'postDelete' | 'uploadImage';

const inFlight = new Map<string, Promise<unknown>>();
let hasToldFailure = false;

/** A direct request, repeated with a new token if its own has expired. Identical requests share one answer. */
export function requestOnce<Answer = unknown>(kind: Kind, path: string, counter: string, body?: unknown) {
  const key = JSON.stringify([kind, path, body]);
  let answer = inFlight.get(key);
  if (answer) LOG.d(TAG, `Ignoring ${kind} ${path}: it is under way`);
  else {
    answer = tryDavavaRequest(kind, path, counter, body).finally(() => inFlight.delete(key));
    inFlight.set(key, answer);
  }
  return answer as Promise<Answer>;
}

async function tryDavavaRequest(kind: Kind, path: string, counter: string, body: unknown): Promise<unknown> {
  for (let attempt = 0; ; attempt++) {
    const { token } = service;
    Messenger.sendBroadcastMessage({ name: 'tokenReset' });
    try {
      return await send(kind, path, counter, body, token);
    } catch (failure) {
      if (!isInvalidToken(failure)) throw failure;
      // Another request may have renewed the token by now.
      if (token === service.token) await renew(attempt > 0);
      if (attempt + 1 < MOST_ATTEMPTS) continue;
      LOG.e(TAG, `Retry limit reached for ${kind} ${path}`);
      giveUp(failure);
    }
  }
}

function send(kind: Kind, path: string, counter: string, body: unknown, token: string): Promise<unknown> {
  if (kind === 'post') return post(path, body, token, {}, counter);
  if (kind === 'uploadImage') return uploadImage(path, String(body), token);
  return kind === 'request' ? request(path, token, counter) : postDelete(path, token, counter);
}

function isInvalidToken(failure: unknown): boolean {
  const { error, code } = Object(fromJson(failure));
  return error === 'invalid_token' || code === 'RESPONSE_ERROR_INVALID_TOKEN';
}

/** Whether the service still accepts a token. Without an answer, it counts as valid. */
export function isTokenGood(token: string): Promise<boolean> {
  return request('me', token, 'DavavaGetOwnInfo').then(
    () => true,
    (failure) => !isInvalidToken(failure),
  );
}

async function renew(force: boolean): Promise<void> {
  Messenger.sendBroadcastMessage({ name: 'expiredToken' });
  if (!kivo.app.launchedWithoutServer) await refreshOauthToken(force).catch(giveUp);
}

function giveUp(cause: unknown): never {
  tellFailure().catch(nullFunc);
  throw cause;
}

/**
 * Tells users who have channels or meets. Uses the known channels: fetching them would fail the same way, and end up
 * here again.
 */
async function tellFailure(): Promise<void> {
  const meets = await MEET_MODEL.getMeets();
  if (kivo.app.launchedWithoutServer && hasToldFailure) return;
  const isConcerned =
    user.account.channelsSettings?.channelsServiceFlag || model.channels?.length || meets.length;
  if (!isConcerned) return;
  hasToldFailure = true;
  autoDismissToast(Locale.S.DavavaOauthTokenBad);
}
