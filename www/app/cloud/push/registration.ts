import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';
import { noticeSettings, type NoticeName } from '../../core/notice-kinds.ts';
import { LOG } from '../../core/log.ts';
import { within } from '../../core/utils/waiting.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { clearPush, configurePush } from '../../server/socket/push.ts';
import { isAndroidPushEnabled } from '../../server/user/gates.ts';
import { logFailure } from '../failures.ts';
import { endCloudPush, followPushSettings } from './cloud-push.ts';
import { push, TAG, type Token } from './state.ts';

// The device's registration with the company's server.

/** The empty text stands for all of the device's tokens. */
type TokenKind = 'APN' | 'APNV' | 'FCM' | '';

/** In ms: logging out waits no longer than this for the server. */
const FAREWELL = 3000;

/** The notices that a signed-out phone doesn't get. */
const silenced = noticeSettings
  .filter(({ name, push: event }) => event && name !== 'requestpresence')
  .map(({ name }) => name);

/** The settings as they were before `unregisterPush` turned them off. */
let settingsBefore: [name: NoticeName, value: boolean | undefined][] = [];

/** A registration may have to look something up first, and the next must not overtake it. */
let lastSent: Promise<void> = Promise.resolve();

const canRegister = (): boolean => push.isConnected && Boolean(push.ordinary.token || push.voip.token);

/** Switches the server's pushes on or off for a kind of token. Never rejects. */
export async function sendTokenWithType(kind: TokenKind, enable: boolean): Promise<void> {
  if (!canRegister()) return LOG.d(TAG, push.isConnected ? 'No token to send' : 'No link for the token');
  if (enable && push.hasLeft) return;
  for (const [held, { token, appId }] of heldTokens()) {
    if (kind && held !== kind) continue;
    const send = () => {
      if (build.ios && !appId) return LOG.e(TAG, `Configure push failed: no appId for ${held}!`);
      LOG.d(TAG, `Sending the ${held} token ${LOG.getPwLogHash(token)}`);
      return configurePush(token, appId, push.teamIdApple, push.env, held, push.wakesSoftphone, enable);
    };
    lastSent = lastSent.then(send).catch(logFailure('The push token was not sent'));
  }
  await lastSent;
}

export function sendToken(): void {
  void sendTokenWithType('', true);
}

function heldTokens(): [TokenKind, Token][] {
  if (!build.ios) return [['FCM', push.ordinary]];
  const both: [TokenKind, Token][] = [
    ['APN', push.ordinary],
    ['APNV', push.voip],
  ];
  return both.filter(([, { token }]) => token);
}

/** Ends the pushes of both the server and the cloud. */
export async function unregisterPush(keepsSettings = false): Promise<void> {
  LOG.i(TAG, `Unregistering from push notifications: ${Date.now()}`);
  await within(FAREWELL, Promise.all([endCloudPush(), leaveServer(keepsSettings)])).then(
    () => LOG.i(TAG, 'unregisterPush -> unsubscribed from push'),
    logFailure('unregisterPush -> Not all pushes were ended'),
  );
}

async function leaveServer(keepsSettings: boolean): Promise<void> {
  if (!canRegister()) return LOG.i(TAG, 'Without a link or a token the server is not told');
  if (!keepsSettings && !push.hasLeft) {
    settingsBefore = silenced.map((kind) => [kind, SETTINGS.get(`notify.${kind}`)]);
    for (const kind of silenced) SETTINGS.set(`notify.${kind}`, false);
  }
  push.hasLeft = true;
  await sendTokenWithType('', false);
  clearPush();
  if (isAndroidPushEnabled()) kivo.push.unregister();
}

/** Registers the user again who was taken off for another one, whose login has failed. */
export function registerAgain(): void {
  for (const [kind, value] of settingsBefore.splice(0)) SETTINGS.set(`notify.${kind}`, value);
  if (push.hasLeft && isAndroidPushEnabled()) kivo.push.register('', '');
  push.hasLeft = false;
  sendToken();
  void followPushSettings();
}
