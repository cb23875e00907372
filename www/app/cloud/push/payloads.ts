import { build } from '../../core/build.ts';
import { LOG } from '../../core/log.ts';
import { roof } from '../../core/roof.ts';
import { isTrue } from '../../core/utils/records.ts';
import { handOverToken } from './adapters.ts';
import { setUpCloudPush } from './cloud-push.ts';
import { sendTokenWithType } from './registration.ts';
import { push, TAG } from './state.ts';

interface TokenPayload {
  token?: string;
  appId?: string;
  env?: string;
  iosType?: 'APN' | 'APNV';
  teamIdApple?: string;
  useAppleVoipV2?: string | boolean;
}

interface Payload extends TokenPayload {
  type?: string;
  /** What the client service server tells, each message as JSON text. */
  messages?: unknown;
}

/** Takes what the native part delivers. */
export function pushCallback(payload?: Payload | null): void {
  if (payload?.type === 'pushToken') takeToken(payload);
  else if (payload?.type === 'chatMessages' && Array.isArray(payload.messages)) takeQueued(payload.messages);
}

function takeToken({ token, appId, env, iosType, teamIdApple, useAppleVoipV2 }: TokenPayload): void {
  if (!token || typeof token !== 'string') return LOG.w(TAG, 'A push token is missing');
  LOG.i(TAG, `Received push token ${LOG.getPwLogHash(token)}`);
  if (env) push.env = env;
  if (build.ios) {
    if (!iosType) return;
    if (teamIdApple) push.teamIdApple = teamIdApple;
    push.isAppleVoipV2 ||= isTrue(useAppleVoipV2);
  }

  const kind = build.ios ? iosType! : 'FCM';
  const held = kind === 'APNV' ? push.voip : push.ordinary;
  Object.assign(held, { token, appId: appId || held.appId });
  if (held === push.ordinary) {
    push.tokenIsKnown.resolve();
    handOverToken();
    void setUpCloudPush();
  }
  void sendTokenWithType(kind, true);
}

/**
 * Takes the messages that came while the app slept. One that fails stops no other, and its text stays out of the log.
 */
function takeQueued(messages: unknown[]): void {
  if (messages.length) LOG.i(TAG, `Got ${messages.length} queued messages`);
  for (const [place, text] of messages.map(String).entries()) {
    try {
      const message = JSON.parse(text);
      if (message) roof.MODEL.handlePushMessage(message);
    } catch {
      LOG.e(TAG, `processing messages error at ${place}, of ${text.length} characters`);
    }
  }
}
