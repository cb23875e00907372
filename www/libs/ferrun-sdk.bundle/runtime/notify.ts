import { Config } from './config.ts';
import { connectivityIn } from './diagnostics.ts';
import { MqttSocket, type MqttClientFactory } from './mqtt-socket.ts';
import { NotificationsService, type NotificationsParams } from './notifications.ts';
import {
  AndroidNotifyWrapper,
  FirebaseMessagingWrapper,
  IosNotifyWrapper,
  type AndroidNotifications,
  type FirebaseMessaging,
  type IosNotifications,
  type IsometricMobileNotify,
} from './push.ts';
import type { RequesterParams } from './requester.ts';
import { Retry } from './retry.ts';

interface IosGroup {
  applicationId: string;
  nativeNotifications?: IosNotifications;
}

export interface NotifyParams extends Partial<RequesterParams> {
  websocket?: {
    /** The MQTT client's id. */
    deviceId: string;
    mqttClientFactory: MqttClientFactory;
    /** Whether to connect at once, and again after every loss. */
    autoReconnect?: boolean;
  };
  firebase?: {
    applicationId: string;
    firebase?: { messaging(): FirebaseMessaging };
    nativeNotifications?: AndroidNotifications;
    /** The old name of `nativeNotifications`. */
    reactNativeNotifications?: AndroidNotifications;
  };
  ios?: IosGroup;
  iosVoip?: IosGroup;
}

/** Makes the page's notification channel. Clients that were made earlier don't report changes. */
export const createNotify = notifyFactory(NotificationsService);

/** Makes `createNotify` for another build's version of the service. */
export function notifyFactory<Service extends NotificationsService>(
  Service: new (params: NotificationsParams) => Service,
) {
  return ({ websocket, firebase, ios, iosVoip, ...requester }: NotifyParams): Service => {
    const mqttSocket =
      websocket &&
      new MqttSocket({ clientId: websocket.deviceId, clientFactory: websocket.mqttClientFactory });
    const mobileNotifiers = notifiersFor({ firebase, ios, iosVoip });
    const notify = new Service({ ...requester, mqttSocket, mobileNotifiers });
    if (websocket?.autoReconnect) keepConnected(notify);
    Config.notifications = notify;
    return notify;
  };
}

function notifiersFor({ firebase, ios, iosVoip }: NotifyParams): IsometricMobileNotify[] {
  const notifiers: IsometricMobileNotify[] = [];
  if (firebase?.firebase) {
    const { applicationId } = firebase;
    notifiers.push(new FirebaseMessagingWrapper({ applicationId, fcm: firebase.firebase.messaging() }));
  }
  const android = firebase?.nativeNotifications ?? firebase?.reactNativeNotifications;
  if (firebase && android) {
    notifiers.push(new AndroidNotifyWrapper({ applicationId: firebase.applicationId, android }));
  }
  for (const [group, usePushkit] of [
    [ios, false],
    [iosVoip, true],
  ] as const) {
    if (!group?.nativeNotifications) continue;
    const { applicationId, nativeNotifications } = group;
    notifiers.push(new IosNotifyWrapper({ applicationId, usePushkit, ios: nativeNotifications }));
  }
  return notifiers;
}

/**
 * Tries to connect after about 1, 4, 9, 16 … seconds, later every minute, until it is connected or was closed on
 * purpose.
 */
function keepConnected(notify: NotificationsService): void {
  const loop = new Retry({
    retryFunction: () => notify.reestablishMqttSubscriptions(),
    growthFunction: (attempt) => attempt * attempt * 1000,
    ceilingMilliseconds: 60_000,
    jitterMilliseconds: 500,
  });
  notify.reconnectLoop = loop;
  void loop.startNow();
  notify.asDiagnosticsObservable().subscribe((event) => {
    if (connectivityIn(event) === 'disconnected') void loop.start();
  });
}
