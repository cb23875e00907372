import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Duplex } from 'node:stream';
import type { Arrivals } from '../front/arrivals.ts';
import { Broker } from './broker.ts';
import { isWished, type Change, type Wish } from './changes.ts';
import { askedHost, asReachedBy } from './place.ts';
import { Passes, type Grant } from './tokens.ts';
import { written } from './wire.ts';

interface Subscription extends Wish {
  subscriptionId: string;
  /** The MQTT client's id, or the phone's push token. */
  deviceId: string;
  /** "websocket" or a push system. */
  transport: string;
  expiryDateTime?: string;
  createdOn: string;
  modifiedOn: string;
}

interface Subscriber {
  owner: Grant;
  subscription: Subscription;
  /** The host that the client has used. */
  host: string | undefined;
}

const keySeconds = 60;
/** In ms: the changes of this time are repeated together, the newest first. */
const repeatedAfter = 250;

/** Reports changes to subscribers: over MQTT, or by a push to the phone. */
export class Publisher {
  /** Whether changes are reported before the answer to the request that has made them, and not after it. */
  isHasty = false;
  /** How many of the next changes are lost. */
  toDrop = 0;
  /** Whether web sockets get each change twice, as MQTT allows. */
  isDoubling = true;

  #subscriptions = new Map<string, Subscriber>();
  #keys = new Passes<Grant>();
  #broker: Broker;
  /** The changes that are still to be repeated. */
  #repeats: (() => void)[] = [];
  /** The open connections to phones that are on, by push token. */
  #phones = new Map<string, ServerResponse>();

  constructor(arrivals: Arrivals) {
    this.#broker = new Broker({
      arrivals,
      mayListen: (userId, clientId, topic) =>
        this.subscriptionsOf(userId).some(
          ({ deviceId, subscriptionId }) =>
            deviceId === clientId && topic === `${clientId}/${subscriptionId}`,
        ),
    });
  }

  /** Reports the change to everybody whom it concerns, for each subscription that matches. */
  publish(change: Change, concerns: (owner: Grant) => boolean): void {
    if (this.toDrop > 0) return void this.toDrop--;
    const deliveries = this.#live()
      .filter(({ owner, subscription }) => concerns(owner) && isWished(subscription, change))
      .map(({ subscription, host }) => {
        const text = written({
          ...change,
          subscription: { subscriptionId: subscription.subscriptionId },
        });
        return () => this.deliver(subscription, asReachedBy(host, text));
      });
    const deliver = () => deliveries.forEach((delivery) => delivery());
    if (this.isHasty) deliver();
    else setImmediate(deliver);
  }

  /** Sends any text, even if it is no change. */
  deliver({ subscriptionId, transport, deviceId }: Subscription, text: string): void {
    if (transport === 'websocket') {
      const topic = `${deviceId}/${subscriptionId}`;
      const send = () => void this.#broker.publish(topic, text);
      send();
      if (this.isDoubling) this.#repeat(send);
    } else this.#phones.get(deviceId)?.write(`data: ${text}\n\n`);
  }

  #repeat(send: () => void): void {
    const repeatAll = () => this.#repeats.splice(0).forEach((repeat) => repeat());
    if (this.#repeats.length === 0) setTimeout(repeatAll, repeatedAfter).unref();
    this.#repeats.unshift(send);
  }

  add(owner: Grant, subscription: Subscription): void {
    this.#subscriptions.set(subscription.subscriptionId, { owner, subscription, host: askedHost.getStore() });
  }

  /** Ends a subscription, because its owner wants that or before its time. */
  remove(subscriptionId: string): void {
    this.#subscriptions.delete(subscriptionId);
  }

  subscriptionsOf(userId: string): Subscription[] {
    return this.#live()
      .filter(({ owner }) => owner.userId === userId)
      .map(({ subscription }) => subscription);
  }

  /** The users with a connected client. */
  listeners(): Set<string> {
    return new Set(this.#live().map(({ owner }) => owner.userId));
  }

  #live() {
    for (const [id, { subscription }] of this.#subscriptions) {
      if (Date.parse(subscription.expiryDateTime ?? '') <= Date.now()) this.#subscriptions.delete(id);
    }
    return [...this.#subscriptions.values()];
  }

  /** Makes the key with which one web socket can be opened. */
  makeKey(grant: Grant): string {
    return this.#keys.add(grant, keySeconds);
  }

  /** Accepts a web socket if the address has a valid key. */
  async accept(request: IncomingMessage, url: string, stream: Duplex, head: Buffer): Promise<void> {
    const { pathname, searchParams } = new URL(url, 'https://cloud');
    const grant = pathname === '/mqtt' && this.#keys.take(searchParams.get('key') ?? '');
    if (grant) await this.#broker.accept(request, stream, head, grant.userId);
    else stream.end('HTTP/1.1 401 Unauthorized\r\n\r\n');
  }

  /** Keeps the connection to a phone open. Pushes are sent on it as server-sent events. */
  openPhone(token: string, response: ServerResponse): void {
    response.writeHead(200, { 'Content-Type': 'text/event-stream', 'Cache-Control': 'no-store' });
    response.flushHeaders();
    this.#phones.set(token, response);
    response.on('close', () => {
      if (this.#phones.get(token) === response) this.#phones.delete(token);
    });
  }

  /** Sends a frame of the company's server, which uses the same push service. */
  pushFrame(token: string, frame: string): void {
    this.#phones.get(token)?.write(`event: frame\ndata: ${frame}\n\n`);
  }

  /** Breaks all web sockets, as if the process had died. */
  cut(): void {
    this.#broker.cut();
  }

  async close(): Promise<void> {
    for (const phone of this.#phones.values()) phone.end();
    await this.#broker.close();
  }
}
