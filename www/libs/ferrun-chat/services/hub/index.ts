import { BehaviorSubject, Subject } from 'rxjs';
import type { CloudUser } from '../../../ferrun-sdk.bundle/admin/records.ts';
import { connectivityIn, type DiagnosticsEvent } from '../../../ferrun-sdk.bundle/runtime/diagnostics.ts';
import type { NotificationsService } from '../../../ferrun-sdk.bundle/runtime/notifications.ts';
import type { Listening } from '../../../ferrun-sdk.bundle/runtime/stream.ts';
import { detectBrowser, getIosVersion } from '../../helpers/device.ts';
import type {
  AttachmentMeta,
  Conversation,
  Message,
  Reaction,
  Translation,
  TypingEvent,
} from '../../records/message.ts';
import { AdminService, ChatService, Config, MediaService } from '../../sdk/index.ts';
import type { ChatCache } from '../cache/index.ts';
import { log } from '../log.ts';
import { Readiness } from '../readiness.ts';
import { adoptHostConfig, getSdkConfig } from '../sdk-config.ts';
import { EchoWindow } from './echo-window.ts';
import { OnlineState } from './online.ts';
import type { ContactChange, ParticipantChange } from './routing.ts';
import { subscriptionExpiryTime, Subscriptions, type SubscriptionKind } from './subscriptions.ts';

const checkEvery = 1000;
const mostChecks = 11;

/** The library's one connection to the platform: its clients, and the platform's changes as streams. */
export class Hub extends OnlineState {
  /** The clients. They exist once the hub is ready and didn't start offline. */
  chat!: ChatService;
  admin!: InstanceType<typeof AdminService>;
  media!: InstanceType<typeof MediaService>;
  notify?: NotificationsService;

  readonly ready$ = new Readiness();
  /** Whether the subscription to messages is placed; undefined while that is under way. */
  readonly messageSubscriptionReady$ = new BehaviorSubject<boolean | undefined>(undefined);
  readonly subscriptionError$ = new BehaviorSubject<SubscriptionKind | null>(null);
  readonly socket$ = new Subject<'connected' | 'disconnected'>();
  readonly reloadConversation$ = new Subject<true>();

  readonly conversationsChanged$ = new Subject<Conversation>();
  readonly conversationsDeleted$ = new Subject<string>();
  readonly participantsChanged$ = new Subject<ParticipantChange>();
  readonly participantsDeleted$ = new Subject<{ conversationId: string; userId: string }>();
  readonly messagesChanged$ = new Subject<Message>();
  readonly messagesDeleted$ = new Subject<string>();
  readonly attachmentsChanged$ = new Subject<AttachmentMeta>();
  readonly attachmentsDeleted$ = new Subject<string>();
  readonly typingChanged$ = new Subject<TypingEvent>();
  readonly reactionsChanged$ = new Subject<Reaction>();
  readonly reactionsDeleted$ = new Subject<string>();
  readonly translationsChanged$ = new Subject<Translation>();
  readonly usersChanged$ = new Subject<CloudUser>();
  readonly contactsChanged$ = new Subject<ContactChange>();
  /** A member of a cached conversation whose name may be missing. */
  readonly getUser$ = new Subject<string>();
  readonly messageNotAddedToDb$ = new Subject<Message>();

  readonly cache: ChatCache;
  readonly echoWindow = new EchoWindow();
  readonly browser = detectBrowser();
  accountId = '';
  /** Whether the hub has started from the cache, without a network. */
  offlineLogin = false;
  /** Whether a view has ended the hub, and nothing has started it since. */
  isReset = false;
  logMessageEvents = false;
  isDisconnected = false;

  #subscriptions = new Subscriptions(this);
  #listeningSince = Infinity;
  #checking?: ReturnType<typeof setTimeout>;
  #refreshing?: ReturnType<typeof setInterval>;
  #diagnostics?: Listening;

  constructor(cache: ChatCache) {
    super();
    this.cache = cache;
    const { browser } = this;
    log.info(
      'chat-ferrun.service.constructor() Chat component browser detected is',
      browser?.name,
      browser?.os,
      getIosVersion(),
    );
    this.messageSubscriptionReady$.subscribe(() => (this.#listeningSince = Date.now()));
    this.checkForNotify();
  }

  get recentMessages(): Message[] {
    return this.echoWindow.recentMessages;
  }

  get recentDeletedMessages(): ReadonlySet<string> {
    return this.echoWindow.recentDeletedMessages;
  }

  /** Whether all messages stored since then have been received live. */
  hasListenedSince(time: number): boolean {
    const isSubscribed = this.messageSubscriptionReady$.value && !this.subscriptionError$.value;
    return Boolean(isSubscribed) && !this.isDisconnected && this.#listeningSince <= time;
  }

  /** Whether subscriptions are missing that a resync could place. */
  get lacksSubscriptions(): boolean {
    return this.#subscriptions.areMissing;
  }

  /** Waits for the host to make its notification channel. */
  checkForNotify(): void {
    const where = 'chat-ferrun.service.checkForNotifications()';
    let checks = 0;
    log.info(where);
    clearTimeout(this.#checking);
    this.offlineLogin = this.isReset = false;
    this.ready$.next('waiting');
    const check = () => {
      const [hasChannel, isOffline] = [Boolean(getSdkConfig().notifications), this.isOffline()];
      log.info(`${where} notifyInterval`, hasChannel, isOffline);
      if (this.cache.indexDbEnabled && isOffline) {
        log.info(`${where} Starting offline`);
        this.offlineLogin = true;
        this.ready$.next('ready');
      } else if (checks++ === mostChecks) {
        log.error(`${where} No notify configured`, hasChannel, isOffline);
        this.ready$.fail(`${where}: No notify configured`);
      } else if (hasChannel && !isOffline) {
        this.initialize();
      } else {
        this.#checking = setTimeout(check, checkEvery);
      }
    };
    // The host may still say that it is offline.
    this.#checking = setTimeout(check);
  }

  /** Builds the clients on the host's configuration, and subscribes. */
  initialize(): void {
    clearTimeout(this.#checking);
    this.isReset = false;
    adoptHostConfig();
    this.notify = Config.notifications;
    const params = { notify: this.notify, http: Config.httpService, cloud: Config.cloud };
    this.chat = new ChatService(params);
    this.admin = new AdminService(params);
    this.media = new MediaService(params);
    this.#diagnostics?.unsubscribe();
    this.#diagnostics = this.notify?.asDiagnosticsObservable().subscribe((event) => this.#watch(event));
    clearInterval(this.#refreshing);
    this.#refreshing = setInterval(() => void this.#refreshInTime(), subscriptionExpiryTime / 4);
    void this.subscribeToSubs();
    this.ready$.next('ready');
  }

  reset(): void {
    clearTimeout(this.#checking);
    this.isReset = true;
    this.ready$.next('waiting');
  }

  /** Subscribes anew. With `refresh`, only retries failed subscriptions and renews those that expire soon. */
  async subscribeToSubs(refresh = false): Promise<void> {
    log.info('chat-ferrun.service.subscribeToSubs()', refresh);
    if (refresh) await this.refreshSubscriptionsExpiries(false);
    else if (this.chat) this.#subscriptions.placeAll();
  }

  async refreshSubscriptionsExpiries(always = true): Promise<void> {
    const renewal = this.#subscriptions.renew(always);
    const placing = this.#subscriptions.placeFailed();
    if (await renewal) return placing;
    log.info(
      'chat-ferrun.service.refreshSubscriptionsExpiries() No refreshed subs, subscribe again and reload conversations',
    );
    await this.subscribeToSubs();
    this.reloadConversation$.next(true);
  }

  sendMessagesChanged(message: Message): void {
    this.messagesChanged$.next(message);
  }

  sendMessagesDeleted(messageId: string, fromCache = false): void {
    this.echoWindow.delete(messageId);
    this.messagesDeleted$.next(messageId);
    if (fromCache) void this.deleteDatabaseMessage(messageId);
  }

  async deleteDatabaseMessage(messageId: string): Promise<void> {
    await this.cache
      .deleteMessage(this.accountId, messageId)
      .catch(log.failure('chat-ferrun.service.deleteDatabaseMessage(): Error', messageId));
  }

  async #refreshInTime(): Promise<void> {
    try {
      if (await getSdkConfig().authentication.getToken()) await this.refreshSubscriptionsExpiries();
    } catch (error) {
      log.error('chat-ferrun.service.refreshSubscriptionsExpiries() error', error);
    }
  }

  #watch(event: DiagnosticsEvent): void {
    if (event.isError)
      log.error('chat-ferrun.service.initalize notify.asDiagnosticsObservable() error', event);
    const state = connectivityIn(event);
    if (state !== 'connected' && state !== 'disconnected') return;
    this.isDisconnected = state === 'disconnected';
    this.#listeningSince = Date.now();
    this.socket$.next(state);
  }
}
