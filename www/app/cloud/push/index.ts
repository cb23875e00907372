import { LOG } from '../../core/log.ts';
import { isIOSAppStoreBuild } from './adapters.ts';
import { followPushSettings } from './cloud-push.ts';
import { pushCallback } from './payloads.ts';
import { registerAgain, sendToken, sendTokenWithType, unregisterPush } from './registration.ts';
import { push, TAG } from './state.ts';

/** How the server and the cloud reach a phone while the app sleeps. */
export const PUSH_HANDLER = {
  pushCallback,
  /** Whoever waits for a token goes on without. One may still come later. */
  onRegistrationFailed: (): void => push.tokenIsKnown.resolve(),

  onWspConnected(isConnected: boolean): void {
    push.isConnected = isConnected;
    sendToken();
  },
  registerPspToPush(isWanted: boolean): void {
    if (isWanted === push.wakesSoftphone) return;
    LOG.i(TAG, `registerPspToPush(${isWanted})`);
    push.wakesSoftphone = isWanted;
    sendToken();
  },
  updateServerSettings: sendToken,
  updateWZChatPushNotificationSubscription: (): void => void followPushSettings(),
  sendToken,
  sendTokenWithType,
  unregisterPush,
  registerAgain,

  getPushToken: (): string => push.ordinary.token,
  getAppId: (): string => push.ordinary.appId,
  isAppleVoipV2: (): boolean => push.isAppleVoipV2,
  isIOSAppStoreBuild,
  iOSOrAndroidPushTokenDeferred: push.tokenIsKnown,
  ferrunPushSetupDeferred: push.cloudIsSetUp,
};
