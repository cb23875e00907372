import type { Publication, Subscription } from '../notifications/records.ts';
import type { HttpResponse } from './http.ts';
import { inTime } from './in-time.ts';
import type { NotificationsService } from './notifications.ts';
import { Source, type Stream } from './stream.ts';
import { asKept, type SubscribeParams } from './subscription-params.ts';
import { Utils } from './utils.ts';

/** One step in the path of the resources whose changes are wanted. */
export interface SubscriptionResource {
  /** "conversations", "messages", … */
  type: string;
  /** An id, or a pattern for ids. The empty text means the collection itself; undefined means any one id. */
  target?: string;
  /** Whether the target is a plain id, not a pattern. */
  escapeTarget?: boolean;
}

type TopicParams = Omit<SubscribeParams, 'topic'>;
type Complete = (params: TopicParams) => Promise<Subscription>;

/** Makes the subject filter of a subscription from a path of resources. */
export class SubscriptionBuilder {
  #complete: Complete;
  #resources: SubscriptionResource[] = [];

  constructor({ complete }: { complete: Complete }) {
    this.#complete = complete;
  }

  appendResource(resource: SubscriptionResource): this {
    this.#resources.push(resource);
    return this;
  }

  endSubscribe(params: Omit<TopicParams, 'subjectFilter'>): Promise<Subscription> {
    return this.#complete({ ...params, subjectFilter: this.createSubjectFilter() });
  }

  createSubjectFilter(): string {
    const steps = this.#resources.map(({ type, target, escapeTarget }) => {
      if (target === '') return type;
      return `${type}/${(escapeTarget ? target?.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&') : target) ?? '[^/]+'}`;
    });
    return `/${steps.join('/')}$`;
  }
}

interface Wanted {
  /** Chooses one subscription, or its id. */
  subscription?: Subscription | string;
  /** Chooses a type of resource: all changes on the topic that end in one of its ids. */
  resource?: string;
}

interface Unwanted {
  transport?: string;
  subscriptions?: Subscription | Subscription[];
  subscriptionIds?: string | string[];
  /** Ends the subscriptions even if others use them. */
  force?: boolean;
}

/** The changes on one service's topic: subscriptions that callers share, and streams of what arrives. */
export class TopicFocusedNotify {
  notify?: NotificationsService;
  topic: string;
  /** By id, in the order in which they were made. The app deletes entries in order to make them again. */
  subscriptionMap = new Map<string, Subscription>();

  #references = new Map<string, number>();
  /** The id of the latest subscription for each wish. */
  #latest = new Map<string, string>();
  /**
   * The wishes of subscriptions that the service had forgotten, by their ids: their listeners get the events of
   * the latest one.
   */
  #forgotten = new Map<string, string>();

  constructor({ notify, topic }: { notify?: NotificationsService; topic: string }) {
    this.notify = notify;
    this.topic = topic;
  }

  beginSubscribe(): SubscriptionBuilder {
    return new SubscriptionBuilder({ complete: (params) => this.#complete(params) });
  }

  subscribe(params: SubscriptionResource & TopicParams): Promise<Subscription> {
    return this.beginSubscribe().appendResource(params).endSubscribe(params);
  }

  /** Subscribes. Callers with the same wish share one subscription, whose end a further call may move. */
  async #complete(params: TopicParams): Promise<Subscription> {
    const { transport, subjectFilter, expiryDateTime } = params;
    const isSame = (known: Subscription) =>
      known.transport === transport && known.subjectFilter === subjectFilter;
    try {
      const known = this.getSubscriptions().find(isSame);
      if (!known) return this.#track(await this.notify!.subscribe({ ...params, topic: this.topic }));
      if (!expiryDateTime || expiryDateTime === known.expiryDateTime) return this.#track(known);
      const renewed = await this.#renew(known, expiryDateTime);
      if (renewed) return this.#track(renewed);

      this.#forgotten.set(known.subscriptionId, wishOf(known));
      await this.#removeRef(known.subscriptionId, true);
      return await this.#complete(params);
    } catch (failure) {
      const cause = failure instanceof Error ? failure.message : JSON.stringify(failure);
      throw new Error(`Subscription Failed [${transport}:${subjectFilter}]. Error: [${cause}]`, {
        cause: failure,
      });
    }
  }

  /** Gives undefined if the service doesn't know the subscription any more. */
  async #renew(known: Subscription, expiryDateTime: Date | string): Promise<Subscription | undefined> {
    const request = { subscriptionId: known.subscriptionId, body: { expiryDateTime } };
    try {
      return asKept({ ...known, expiryDateTime }, await inTime(this.notify!.updateSubscription(request)));
    } catch (failure) {
      if ((failure as Partial<HttpResponse>)?.statusCode !== 404) throw failure;
      return undefined;
    }
  }

  #track(subscription: Subscription): Subscription {
    const { subscriptionId } = subscription;
    this.subscriptionMap.set(subscriptionId, subscription);
    this.#latest.set(wishOf(subscription), subscriptionId);
    this.#references.set(subscriptionId, (this.#references.get(subscriptionId) ?? 0) + 1);
    return subscription;
  }

  /**
   * Gives back one use of each chosen subscription; those without another use end. If none is chosen, or with
   * `force`, they end in any case.
   */
  async unsubscribe(params: Unwanted = {}): Promise<Partial<Subscription>[]> {
    const { transport, subscriptions, subscriptionIds } = params;
    const isAll = !transport && !subscriptions && !subscriptionIds;
    const named = [
      ...Utils.toArray(subscriptionIds),
      ...Utils.toArray(subscriptions).map(({ subscriptionId }) => subscriptionId),
    ];
    const chosen = this.getSubscriptions()
      .filter((subscription) => isAll || (transport && subscription.transport === transport))
      .map(({ subscriptionId }) => subscriptionId);
    const ids = new Set([...named.filter((id) => this.subscriptionMap.has(id)), ...chosen]);
    const removed = await Promise.all(Array.from(ids, (id) => this.#removeRef(id, isAll || params.force)));
    return removed.filter(({ subscriptionId }) => subscriptionId);
  }

  async #removeRef(subscriptionId: string, force?: boolean): Promise<Partial<Subscription>> {
    const references = (this.#references.get(subscriptionId) ?? 0) - 1;
    this.#references.set(subscriptionId, references);
    if (!force && references !== 0) return {};
    this.subscriptionMap.delete(subscriptionId);
    return this.notify!.unsubscribe({ subscriptionId });
  }

  getSubscriptions(): Subscription[] {
    return [...this.subscriptionMap.values()];
  }

  /** Forgets all subscriptions here, but not at the service. */
  clearKnownSubscriptions(): void {
    this.subscriptionMap.clear();
    this.#references.clear();
  }

  asObservable({ subscription, resource }: Wanted): Stream<Publication> {
    const all = this.notify?.asMessageObservable() ?? new Source<Publication>().stream;
    const id = typeof subscription === 'string' ? subscription : subscription?.subscriptionId;
    if (id) {
      return all.filter(
        (publication) =>
          publication.subscription?.subscriptionId === this.#currentId(id) &&
          publication.topic === this.topic,
      );
    }
    const ending = new RegExp(`/${resource}/?[^/]+$`);
    return all.filter(
      ({ topic, subject }) => Boolean(resource) && topic === this.topic && ending.test(subject),
    );
  }

  /** The changed resources. */
  asChangedObservable(wanted: Wanted): Stream<unknown> {
    return this.asObservable(wanted)
      .filter(({ method }) => method !== 'DELETE')
      .map(({ content }) => content);
  }

  /** The ids of deleted resources. */
  asDeletedObservable(wanted: Wanted): Stream<string> {
    return this.asObservable(wanted)
      .filter(({ method }) => method === 'DELETE')
      .map(({ subject }) => subject.split('/').at(-1)!);
  }

  #currentId(subscriptionId: string): string | undefined {
    const wish = this.#forgotten.get(subscriptionId);
    return wish === undefined ? subscriptionId : this.#latest.get(wish);
  }
}

const wishOf = ({ transport, subjectFilter }: Subscription): string => `${transport}:${subjectFilter}`;
