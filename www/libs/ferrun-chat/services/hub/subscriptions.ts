import type { SubscriptionResource } from '../../../ferrun-sdk.bundle/runtime/topic.ts';
import { filterText } from '../../helpers/texts.ts';
import { itemsOf, timeOf } from '../../records/message.ts';
import { log } from '../log.ts';
import { isOutage, statusOf, withRetries } from '../retry.ts';
import type { Hub } from './index.ts';
import * as routes from './routing.ts';

export type SubscriptionKind = keyof typeof routes;

interface Wish {
  client: 'chat' | 'admin';
  resources: SubscriptionResource[];
  label?: string;
}

const below = (type: string): Wish => ({
  client: 'chat',
  resources: [{ type: 'conversations' }, { type }],
  label: `conversations/${type}`,
});

const wishes: Record<SubscriptionKind, Wish> = {
  conversations: { client: 'chat', resources: [{ type: 'conversations' }] },
  participants: below('participants'),
  messages: below('messages'),
  attachments: { client: 'chat', resources: [{ type: 'attachments', target: '[^/]+.*' }] },
  subresources: {
    client: 'chat',
    resources: [
      {
        type: 'conversations',
        target: '[^/]+/(?:participants|messages)/[^/]+/(?:typing|reactions|translations).*',
      },
    ],
    label: 'conversations/typing|reactions|translations',
  },
  users: { client: 'admin', resources: [{ type: 'users' }] },
  contacts: { client: 'admin', resources: [{ type: 'contacts' }] },
};

const transport = 'websocket';
export const subscriptionExpiryTime = 86_400_000;
/** In milliseconds: a subscription with more time left than this isn't renewed by a resync. */
const plentyOfTime = 46_800_000;

const getSubscriptionExpiry = () => new Date(Date.now() + subscriptionExpiryTime);

/** The library's seven subscriptions on the host's channel. */
export class Subscriptions {
  #hub: Hub;
  #subIds = new Set<string>();
  #round = new AbortController();
  /** The subscriptions that this round couldn't place. "Refused" also stands for what fails for good. */
  #failed = new Map<SubscriptionKind, 'refused' | 'missing' | 'tried again'>();

  constructor(hub: Hub) {
    this.#hub = hub;
  }

  /** Whether there are some that failed now, but may be placed later. */
  get areMissing(): boolean {
    return [...this.#failed.values()].includes('missing');
  }

  /** Places all subscriptions in parallel. Results of an earlier round are ignored. */
  placeAll(): void {
    this.#round.abort();
    this.#round = new AbortController();
    this.#subIds.clear();
    this.#failed.clear();
    this.#hub.messageSubscriptionReady$.next(undefined);
    this.#hub.subscriptionError$.next(null);
    for (const kind of Object.keys(wishes) as SubscriptionKind[]) void this.#place(kind, this.#round.signal);
  }

  /** Retries the failed subscriptions. The promise only waits for that to messages. */
  async placeFailed(): Promise<void> {
    const failed = [...this.#failed].filter(([, state]) => state !== 'tried again').map(([kind]) => kind);
    for (const kind of failed) this.#failed.set(kind, 'tried again');
    const placing = failed.map((kind) => this.#place(kind, this.#round.signal));
    await placing[failed.indexOf('messages')];
  }

  async #place(kind: SubscriptionKind, signal: AbortSignal): Promise<void> {
    const hub = this.#hub;
    const { client, resources, label = kind } = wishes[kind];
    const where = `chat-ferrun.service.subscribe${kind[0]!.toUpperCase()}${kind.slice(1)}():`;
    const topic = hub[client].notifications();
    const request = () =>
      resources
        .reduce((builder, resource) => builder.appendResource(resource), topic.beginSubscribe())
        .endSubscribe({
          transport,
          expiryDateTime: getSubscriptionExpiry(),
          ...(client === 'admin' && { methodFilter: '^PUT$' }),
        });
    try {
      const retryLabel = `[chat-ferrun.service.subscribeToChatNotifySubscriptions()] - ${label}`;
      const subscription = await withRetries(retryLabel, request, { signal });
      if (signal.aborted) return;
      this.#subIds.add(subscription.subscriptionId);
      const listening = topic
        .asObservable(client === 'admin' ? { resource: kind } : { subscription })
        .subscribe((publication) => routes[kind](hub, publication));
      signal.addEventListener('abort', () => listening.unsubscribe());
      log.info(`${where} ${transport} ${kind}`);
      if (kind === 'messages') hub.messageSubscriptionReady$.next(true);
      if (this.#failed.delete(kind) && !this.#failed.size) hub.subscriptionError$.next(null);
    } catch (error) {
      if (signal.aborted) return;
      log.error(`${where} ${transport}.error`, error);
      this.#failed.set(kind, isOutage(error) || statusOf(error) === 500 ? 'missing' : 'refused');
      if (kind === 'messages') hub.messageSubscriptionReady$.next(false);
      hub.subscriptionError$.next(kind);
    }
  }

  /** Renews the subscriptions. False if the service has lost one or refuses. */
  async renew(always: boolean): Promise<boolean> {
    const where = 'chat-ferrun.service.refreshSubscriptionsExpiries()';
    const { notify } = this.#hub;
    log.info(where, always);
    // Copied, as others may be placed meanwhile.
    const ids = [...this.#subIds];
    const $Filter = ids.map((id) => `subscriptionId eq ${filterText(id)}`).join(' or ');
    if (!notify) return false;
    if (!$Filter) return this.#failed.size > 0;
    const page = await withRetries(`[${where}]`, () =>
      notify.getSubscriptions({ $Skip: 0, $Top: 100, $Filter }),
    );
    if (page.count !== ids.length) return false;

    const expiry = itemsOf(page)[0]?.expiryDateTime;
    if (!always && timeOf(expiry) - Date.now() > plentyOfTime) {
      log.info(`${where}, no need to refresh`);
      return true;
    }
    let areRenewed = true;
    for (const { subscriptionId } of itemsOf(page)) {
      await withRetries('[chat-ferrun.service.updateSubscription()]', () =>
        notify.updateSubscription({ subscriptionId, body: { expiryDateTime: getSubscriptionExpiry() } }),
      ).catch((error: unknown) => {
        areRenewed = false;
        log.error(`${where} error`, subscriptionId, error);
      });
    }
    return areRenewed;
  }
}
