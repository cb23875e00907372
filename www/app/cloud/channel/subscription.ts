import type { Publication } from '../../../libs/ferrun-sdk.bundle/notifications/records.ts';
import type {
  SubscriptionResource,
  TopicFocusedNotify,
} from '../../../libs/ferrun-sdk.bundle/runtime/topic.ts';
import { holdoff } from '../../core/utils/holdoff.ts';
import { logFailure } from '../failures.ts';

/** Which changes are wanted, and who hears of them. */
export interface Wish {
  resources: readonly SubscriptionResource[];
  /** Gets the resource as it is now. */
  changed(content: unknown): unknown;
  deleted(publication: Publication): unknown;
}

export interface Channel {
  readonly topicFocusedNotify: TopicFocusedNotify;
  whenConnected(): Promise<void>;
  hear(wish: Wish, publication: Publication): void;
  /** The service has made a new subscription. No change has arrived since `missingSince`, in ms since 1970. */
  onMade(missingSince: number): void;
}

/** In ms. */
export const LIFETIME = 7 * 24 * 3600 * 1000;
const RETRY_DELAY = 300_000;
const SOONEST_RENEWAL = 10_000;

export function builderOf(topic: TopicFocusedNotify, resources: readonly SubscriptionResource[]) {
  return resources.reduce((builder, resource) => builder.appendResource(resource), topic.beginSubscribe());
}

/** One subscription over the web socket: made, renewed when it ends, and asked for again when that fails. */
export class KeptSubscription {
  private readonly channel: Channel;
  private readonly wish: Wish;
  private readonly timer = new holdoff(() => void this.renew());
  /** Whether the service has made it, or prolonged it, at the last request. */
  isMade = false;
  private id: string | undefined;
  /** In ms since 1970: when the service has last confirmed it, and when it ends. */
  private confirmedAt = Date.now();
  private expiryTime = Infinity;
  private pendingRequest: Promise<void> | undefined;

  constructor(channel: Channel, wish: Wish) {
    this.channel = channel;
    this.wish = wish;
  }

  get isExpired(): boolean {
    return this.expiryTime < Date.now();
  }

  /** Makes the subscription, or prolongs it. Never rejects: a failed request is repeated later. */
  renew(): Promise<void> {
    return (this.pendingRequest ??= this.request()
      .catch((failure: unknown) => this.retry(failure))
      .finally(() => (this.pendingRequest = undefined)));
  }

  private async request(): Promise<void> {
    const { channel, wish } = this;
    await channel.whenConnected();
    const topic = channel.topicFocusedNotify;
    const expiryDateTime = new Date(Date.now() + LIFETIME);
    const made = await builderOf(topic, wish.resources).endSubscribe({
      transport: 'websocket',
      expiryDateTime,
    });
    // Later subscriptions replace the first one, and their changes come through the first one's stream.
    if (!this.id) topic.asObservable({ subscription: made }).subscribe((each) => channel.hear(wish, each));
    if (made.subscriptionId !== this.id) channel.onMade(this.confirmedAt);
    this.id = made.subscriptionId;
    this.isMade = true;
    this.confirmedAt = Date.now();
    this.expiryTime = Date.parse(made.expiryDateTime ?? '') || expiryDateTime.getTime();
    this.timer.delay(Math.min(LIFETIME, Math.max(SOONEST_RENEWAL, this.expiryTime - Date.now())));
  }

  private retry(failure: unknown): void {
    this.isMade = false;
    logFailure(`No subscription to ${this.wish.resources.map(({ type }) => type).join('/')}`)(failure);
    this.timer.delay(RETRY_DELAY);
  }
}
