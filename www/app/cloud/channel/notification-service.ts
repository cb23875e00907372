import { within } from '../../core/utils/waiting.ts';
import { followPushSettings, onResubscribed } from '../push/cloud-push.ts';
import { getMobileNotify, handOverToken } from '../push/adapters.ts';
import type { Publication } from '../../../libs/ferrun-sdk.bundle/notifications/records.ts';
import { connectivityIn } from '../../../libs/ferrun-sdk.bundle/runtime/diagnostics.ts';
import type { NotificationsService } from '../../../libs/ferrun-sdk.bundle/runtime/notifications.ts';
import type { TopicFocusedNotify } from '../../../libs/ferrun-sdk.bundle/runtime/topic.ts';
import type { MqttClient as Client } from '../../../libs/mqtt/mqtt-client.ts';
import { send } from '../../core/bus.ts';
import { Deferred } from '../../core/deferred.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { onReturn } from '../../core/steady-clock.ts';
import { lookOut } from '../../core/utils/looking.ts';
import { timeOf } from '../conversations/records.ts';
import { isBehind, lookForNews, newestTime } from '../conversations/list-fetch.ts';
import { logFailure } from '../failures.ts';
import { cloudSdk } from '../sdk.ts';
import { cloud } from '../state.ts';
import { Outage } from './outage.ts';
import { builderOf, KeptSubscription, type Channel, type Wish } from './subscription.ts';

export type { Wish };

/** A global that the SDK's own script defines. */
declare const MqttClient: typeof Client;

const LOG_TAG = 'FerrunNotificationService';
const CLIENT_ID_LENGTH = 23;
/** The newest changes of so many resources are remembered. What arrives late does so soon after. */
const REMEMBERED = 1000;
/** In ms: a logout or restart waits no longer than this for the service. */
const FAREWELL = 5000;

/** Makes a client id from the device's that every broker accepts. */
function clientIdOf(deviceId: string): string {
  return deviceId.replace(/[^\w/.%]/g, '').slice(-CLIENT_ID_LENGTH);
}

/** Whether the chat library's element must renew its own subscriptions: they end when the app's do. */
export function setChatComponentSubRefreshRequired(isRequired: boolean): void {
  if (cloud.chatElement.needsSubRefresh === isRequired) return;
  cloud.chatElement.needsSubRefresh = isRequired;
  if (isRequired) send('ChatComponentSubRefresh');
}

/** The app's one channel for the platform's changes. The SDK connects it, and again after every loss. */
export class FerrunNotificationService implements Channel {
  readonly processedClientId = clientIdOf(kivo.app.deviceId ?? '');
  readonly notify: NotificationsService;
  /** Belongs to the conversations client. That client is made with this channel, so it is set afterwards. */
  topicFocusedNotify!: TopicFocusedNotify;

  private connected = new Deferred();
  private readonly outage = new Outage();
  /** What is subscribed to, by subject filter. */
  private readonly subscriptions = new Map<string, KeptSubscription>();
  /** By subject, the time of its newest change. The subject heard last comes last. */
  private readonly newest = new Map<string, number>();

  constructor() {
    const websocket = {
      deviceId: this.processedClientId,
      mqttClientFactory: (address: string, id: string) => new MqttClient(address, id),
      autoReconnect: true,
    };
    this.notify = cloudSdk().createNotify({ websocket, ...getMobileNotify() });
    handOverToken();
    this.notify.asDiagnosticsObservable().subscribe((event) => {
      const connectivity = connectivityIn(event);
      const hasFailedToMove = event.type === 'TokenChange' && event.isError;
      if (event.type === 'Resubscribe' || hasFailedToMove) onResubscribed();
      if (connectivity === 'connected') this.onConnected();
      if (connectivity === 'disconnected') this.onDisconnected();
    });
    onReturn(() => this.connectAnew());
    lookOut({
      isNeeded: () => !this.hearsAll || isBehind(),
      // While the channel works, its news don't make the looks for a list that keeps failing more frequent.
      newest: () => this.hearsAll || newestTime(),
      look: lookForNews,
    });
  }

  get websocketConnected(): boolean {
    return this.connected.settled;
  }

  private get hearsAll(): boolean {
    return this.websocketConnected && [...this.subscriptions.values()].every(({ isMade }) => isMade);
  }

  whenConnected(): Promise<void> {
    return this.connected.promise;
  }

  /** Subscribes to changes. The same wish again only renews its subscription, so that each change is heard once. */
  subscribeToWebSocket(wish: Wish): Promise<void> {
    const filter = builderOf(this.topicFocusedNotify, wish.resources).createSubjectFilter();
    const subscription = this.subscriptions.get(filter) ?? new KeptSubscription(this, wish);
    this.subscriptions.set(filter, subscription);
    return subscription.renew();
  }

  /** Renews what has expired while the device slept, as its timers didn't run. */
  refreshExpiredWebSocketSubscriptions(): void {
    if ([...this.subscriptions.values()].some(({ isExpired }) => isExpired)) this.renewAll();
  }

  async unsubscribeDevice(): Promise<void> {
    // A phone that never got its token would wait for ever.
    await within(FAREWELL, this.notify.unsubscribeDevice()).catch(
      logFailure('The device’s subscriptions were not ended'),
    );
    this.topicFocusedNotify.clearKnownSubscriptions();
  }

  /** Hands a change to its subscriber, unless chat is off the cloud. A failure is logged and stops no later change. */
  hear({ changed, deleted }: Wish, publication: Publication): void {
    if (!cloud.enabledFlag || this.isOutdated(publication)) return;
    const take = async () =>
      publication.method === 'DELETE' ? deleted(publication) : changed(publication.content);
    take().catch(logFailure(`A change of ${publication.subject} was not taken`));
  }

  /**
   * Whether a change is stale. Changes of one resource may arrive out of order, and are repeated later, even after its
   * deletion.
   */
  private isOutdated({ method, subject, content }: Publication): boolean {
    const known = this.newest.get(subject) ?? 0;
    const { modifiedOn } = Object(content) as { modifiedOn?: string };
    const time = method === 'DELETE' ? known + 1 : timeOf(modifiedOn) || known;
    if (time < known) return true;
    this.newest.delete(subject);
    this.newest.set(subject, time);
    if (this.newest.size > REMEMBERED) this.newest.delete(this.newest.keys().next().value!);
    return false;
  }

  onMade(missingSince: number): void {
    if (cloud.chatElement.hasInitialised) setChatComponentSubRefreshRequired(true);
    if (!cloud.syncDone) return;
    this.outage.begin(missingSince);
    this.outage.end();
  }

  /** Connects at once: a dead link is noticed only minutes later, and the next attempt may be a minute away. */
  private connectAnew(): void {
    const { mqttSocket, reconnectLoop } = this.notify;
    if (mqttSocket?.isConnected()) void mqttSocket.disconnect();
    else void reconnectLoop?.startNow();
  }

  private renewAll(): void {
    for (const subscription of this.subscriptions.values()) void subscription.renew();
  }

  private onConnected(): void {
    LOG.d(LOG_TAG, 'WebSocket connected');
    if (this.websocketConnected) return;
    this.connected.resolve();
    // The service may have forgotten the subscriptions.
    this.renewAll();
    void followPushSettings();
    this.outage.end(true);
  }

  private onDisconnected(): void {
    LOG.d(LOG_TAG, 'WebSocket disconnected');
    if (!this.websocketConnected) return;
    this.connected = new Deferred();
    this.outage.begin();
  }
}
