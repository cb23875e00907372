import { common } from '../notifications/notifications-service.g.ts';
import type { NotificationsCalls, Publication, Subscription } from '../notifications/records.ts';
import type { Token } from './authentication.ts';
import { client, type ClientParams } from './client.ts';
import { Config } from './config.ts';
import type { DiagnosticsEvent } from './diagnostics.ts';
import type { HttpResponse } from './http.ts';
import { inTime } from './in-time.ts';
import type { MqttSocket } from './mqtt-socket.ts';
import type { IsometricMobileNotify, PushMessage } from './push.ts';
import type { Retry } from './retry.ts';
import { Source, type Stream } from './stream.ts';
import { asKept, subscriptionParams, type SubscribeParams } from './subscription-params.ts';
import { Utils, type OdataNextQuery } from './utils.ts';

export interface NotificationsParams extends ClientParams {
  mqttSocket?: MqttSocket;
  mobileNotifiers?: IsometricMobileNotify[];
  /** Gives the user's token. A lost connection is made again only if there is one. */
  getAuthToken?: () => Promise<Token | undefined>;
}

type Category = DiagnosticsEvent['category'];

const pushTransports = ['fcm', 'apns', 'apns-voip'];
const noToken = 'No auth token available to reestablish MQTT connection';

/**
 * Reports changes in other services to subscribers, over one MQTT connection and by a phone's pushes. The service
 * keeps the subscriptions: a new connection continues them.
 */
export class NotificationsService extends client<typeof common, NotificationsCalls>('Notifications', common) {
  mqttSocket?: MqttSocket;
  /** The phone's push systems by transport. */
  mobileTransportMap = new Map<string, IsometricMobileNotify>();
  getAuthToken?: NotificationsParams['getAuthToken'];
  reconnectLoop?: Retry<unknown>;

  #messages = new Source<Publication>();
  #diagnostics = new Source<DiagnosticsEvent>();
  #connecting?: Promise<unknown>;
  /** Aborted by `disconnect`, so that attempts under way don't connect any more. */
  #wanted = new AbortController();

  constructor(params: NotificationsParams = {}) {
    super(params);
    this.mqttSocket = params.mqttSocket;
    this.getAuthToken = params.getAuthToken;
    // Before all other listeners, so that the event comes before its effects.
    this.#watch('Notify', 'Message', this.#messages.stream);
    for (const notifier of params.mobileNotifiers ?? []) this.#followPhone(notifier);
    if (params.mqttSocket) this.#followSocket(params.mqttSocket);
  }

  #followPhone(notifier: IsometricMobileNotify): void {
    this.mobileTransportMap.set(notifier.getTransport(), notifier);
    const [tokens, messages] = [notifier.asTokenObservable(), notifier.asMessageObservable()];
    tokens.subscribe(({ oldToken }) => void this.#moveSubscriptions(oldToken));
    this.#watch('MobileNotify', 'TokenChange', tokens);
    this.#watch('MobileNotify', 'Message', messages);
    messages.subscribe((message) => this.#receive('Notify', () => publicationIn(message)));
  }

  #followSocket(socket: MqttSocket): void {
    const messages = socket.asMessageObservable();
    this.#watch('MqttSocket', 'Connectivity', socket.asConnectivityObservable());
    this.#watch('MqttSocket', 'Message', messages);
    this.#watch('MqttSocket', 'Websocket', socket.asWebsocketObservable());
    messages.subscribe(({ payloadString }) =>
      this.#receive('MqttSocket', () => publicationOf(payloadString)),
    );
  }

  asMessageObservable = (): Stream<Publication> => this.#messages.stream;
  asDiagnosticsObservable = (): Stream<DiagnosticsEvent> => this.#diagnostics.stream;

  #watch(category: Category, type: DiagnosticsEvent['type'], stream: Stream<unknown>): void {
    stream.subscribe({
      next: (data) => this.#report(category, type, data),
      error: (failure) => this.#report(category, type, failure, true),
    });
  }

  #report(category: Category, type: DiagnosticsEvent['type'], data: unknown, isError = false): void {
    this.#diagnostics.push({ category, type, isError, data });
  }

  /**
   * Passes a message on. If it can't be read or a listener throws, the other listeners and the next message are
   * not affected.
   */
  #receive(category: Category, read: () => Publication | undefined): void {
    try {
      const publication = read();
      const failures = publication ? this.#messages.push(publication) : [];
      for (const failure of failures) this.#report(category, 'Message', failure, true);
    } catch (failure) {
      this.#report(category, 'Message', failure, true);
    }
  }

  subscribe(params: SubscribeParams): Promise<Subscription> {
    return this.subscribeToTransport(params);
  }

  async subscribeToTransport(params: SubscribeParams): Promise<Subscription> {
    if (pushTransports.includes(params.transport)) return this.subscribeToMobile(params);
    if (params.transport === 'websocket') return this.subscribeToWebsocket(params);
    if (params.deviceId || params.targetDevice) return this.#create(params);
    throw new Error('Non-device transports must specifiy a targetDevice');
  }

  async subscribeToMobile(params: SubscribeParams): Promise<Subscription> {
    const notifier = this.mobileTransportMap.get(params.transport);
    if (!notifier) {
      throw new Error(`MobileNotify instance was not setup for [${params.transport}] transport.`);
    }
    const deviceId = await notifier.getToken();
    return this.#create({ ...params, deviceId, applicationId: notifier.getApplicationId() });
  }

  async subscribeToWebsocket(params: SubscribeParams): Promise<Subscription> {
    const { signal } = this.#wanted;
    const socket = this.#socket();
    const subscription = await this.#create({
      ...params,
      transport: 'websocket',
      deviceId: socket.getClientId(),
    });
    await this.connectMqttSocket(signal);
    await socket.subscribe(subscription);
    return subscription;
  }

  async #create(params: SubscribeParams): Promise<Subscription> {
    const body = subscriptionParams(params);
    return asKept(body, await inTime(this.createSubscription({ body })));
  }

  #socket(): MqttSocket {
    if (!this.mqttSocket) throw new ReferenceError('mqttSocket is not defined');
    return this.mqttSocket;
  }

  /** Connects if necessary. All callers share the same attempt. */
  async connectMqttSocket(wanted = this.#wanted.signal): Promise<unknown> {
    const socket = this.#socket();
    wanted.throwIfAborted();
    if (!this.#connecting && !socket.isConnected() && !socket.isConnecting()) {
      const attempt = this.#connect(socket, wanted).finally(() => {
        if (this.#connecting === attempt) this.#connecting = undefined;
      });
      this.#connecting = attempt;
    }
    return this.#connecting ?? socket;
  }

  async #connect(socket: MqttSocket, wanted: AbortSignal): Promise<unknown> {
    const begin = performance.now();
    const { websocketUrl } = await inTime(this.createConnection({ body: { transport: 'websocket' } }));
    wanted.throwIfAborted();
    return socket.connect({ url: websocketUrl, answerTime: performance.now() - begin });
  }

  /** Closes the connection and ends all attempts to make one. */
  async disconnect(): Promise<void> {
    this.#wanted.abort();
    this.#wanted = new AbortController();
    this.#connecting = undefined;
    // While the connection is closing, no attempt may begin.
    this.reconnectLoop?.reset();
    await this.mqttSocket?.disconnect();
    // Again, as the event of the closed connection has restarted the loop.
    this.reconnectLoop?.reset();
  }

  async hasToken(): Promise<boolean> {
    if (!this.getAuthToken) {
      const { authentication } = Config;
      this.getAuthToken = () => authentication.getToken();
    }
    return (await this.getAuthToken()) != null;
  }

  /** Connects, and continues the subscriptions that the service has for this client. */
  async reestablishMqttSubscriptions(): Promise<unknown[]> {
    const { signal } = this.#wanted;
    try {
      if (!(await this.hasToken())) throw new Error(noToken);
    } catch (failure) {
      this.#report('MqttSocket', 'Connectivity', failure, true);
      throw new Error(noToken, { cause: failure });
    }
    const socket = this.#socket();
    const subscriptions = await this.getSubscriptionsForDevice(socket.getClientId());
    await this.connectMqttSocket(signal);
    return Promise.all(subscriptions.map((subscription) => socket.subscribe(subscription)));
  }

  /** Removes a subscription. If the service doesn't know it, it counts as removed. */
  async unsubscribe({
    subscriptionId,
  }: Pick<Subscription, 'subscriptionId'>): Promise<Partial<Subscription>> {
    try {
      const subscription = await inTime(this.getSubscription({ subscriptionId }));
      if (this.mqttSocket?.isConnected()) await this.mqttSocket.unsubscribe({ subscriptionId });
      await inTime(this.deleteSubscription({ subscriptionId }));
      return subscription;
    } catch (failure) {
      if ((failure as Partial<HttpResponse>)?.statusCode !== 404) throw failure;
      return { subscriptionId };
    }
  }

  async unsubscribeDevice(): Promise<Partial<Subscription>[]> {
    const subscriptions = await this.getDeviceSubscriptions();
    return Promise.all(subscriptions.map((subscription) => this.unsubscribe(subscription)));
  }

  async getDeviceSubscriptions(): Promise<Subscription[]> {
    const deviceIds = [];
    for (const notifier of this.mobileTransportMap.values()) deviceIds.push(await notifier.getToken());
    if (this.mqttSocket) deviceIds.push(this.mqttSocket.getClientId());
    return this.getSubscriptionsForDevices(deviceIds);
  }

  getSubscriptionsForDevice(deviceId: string): Promise<Subscription[]> {
    return this.getSubscriptionsForDevices([deviceId]);
  }

  async getSubscriptionsForDevices(deviceIds: string[]): Promise<Subscription[]> {
    const subscriptions = await this.getUserSubscriptions();
    return subscriptions.filter(({ deviceId }) => deviceId && deviceIds.includes(deviceId));
  }

  async getUserSubscriptions(): Promise<Subscription[]> {
    const subscriptions: Subscription[] = [];
    for (let next: OdataNextQuery | undefined = {}; next;) {
      const page = await inTime(this.getSubscriptions(next));
      subscriptions.push(...Utils.getItemsFromCollection(page));
      next = Utils.getOdataNext(page);
    }
    return subscriptions;
  }

  /** Subscribes again under a phone's new token, as the service finds phones by their token. */
  async #moveSubscriptions(oldToken?: string): Promise<void> {
    if (!oldToken) return;
    try {
      const subscriptions = await this.getSubscriptionsForDevice(oldToken);
      const move = async (subscription: Subscription) => {
        await this.unsubscribe(subscription);
        return this.subscribeToMobile(subscription);
      };
      const moves = subscriptions.map(move);
      // All are awaited before a failure is reported, so that whoever handles it can see what is missing.
      await Promise.allSettled(moves);
      const moved = await Promise.all(moves);
      this.#report('MobileNotify', 'Resubscribe', moved);
    } catch (failure) {
      this.#report('MobileNotify', 'TokenChange', failure, true);
    }
  }
}

function publicationIn({ payload, data, default: other }: PushMessage): Publication | undefined {
  const found = payload || data?.payload || other;
  return found ? publicationOf(found) : undefined;
}

function publicationOf(found: unknown): Publication {
  const publication: unknown = typeof found === 'string' ? JSON.parse(found) : found;
  if (publication && typeof publication === 'object') return publication as Publication;
  throw new TypeError('The message holds no publication.');
}
