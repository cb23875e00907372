import { filter, firstValueFrom, fromEvent, merge, Subject } from 'rxjs';
import { build } from '../../../app/core/build.ts';
import type { Claims, Token } from '../../ferrun-sdk.bundle/authentication/records.ts';
import type { ChatCache } from './cache/index.ts';
import type { Hub } from './hub/index.ts';
import { log } from './log.ts';
import { Readiness } from './readiness.ts';
import { statusOf, withRetries } from './retry.ts';
import { getSdkConfig } from './sdk-config.ts';

interface SessionUser {
  userId: string;
  accountId: string;
  languageCode: string;
}

const getUserFromClaims = ({ principalId, accountId, languageCode }: Claims): SessionUser => ({
  userId: principalId,
  accountId,
  languageCode: languageCode || 'en-US',
});

/** Who is signed in, by the host's token or, without a network, by the cache. */
export class Session {
  readonly ready$ = new Readiness();
  /** Tells the views to redraw, as something that they show has changed. */
  readonly triggerChangeDetection$ = new Subject<void>();
  userId: string | null = null;
  accountId = '';
  user: SessionUser | null = null;
  offlineLogin = false;
  /** Whether the user may edit and delete messages; null until that is known. */
  allowEditDelete: boolean | null = null;

  #hub: Hub;
  #cache: ChatCache;
  #signIn = 0;

  constructor(hub: Hub, cache: ChatCache) {
    this.#hub = hub;
    this.#cache = cache;
    void this.loginUser();
  }

  async loginUser(): Promise<void> {
    log.info('chat-auth.service.loginUser()');
    const signIn = ++this.#signIn;
    this.offlineLogin = false;
    this.ready$.next('waiting');
    await this.#hub.ready$.reached();
    if (signIn !== this.#signIn) return;
    if (!this.#hub.isOffline() || !this.#cache.indexDbEnabled) return this.getClaims();

    log.info('chat-auth.service.loginUser() Starting offline');
    await this.#recallUser();
    this.offlineLogin = true;
    this.ready$.next('ready');
  }

  /** Assumes the last user of this device until the sign-in. */
  async #recallUser(): Promise<void> {
    const row = await this.#cache
      .getLoggedInUser()
      .catch(log.failure('chat-auth.service.loginUser() Error getting logged in user from db'));
    if (!row || this.userId) return;
    this.userId = row.principalId;
    this.accountId = this.#hub.accountId = row.accountId;
  }

  /** Restarts what has failed, was reset, or began offline while the network is back. True if there was anything. */
  revive(): boolean {
    const hub = this.#hub;
    const isBehind = (service: { ready$: Readiness; offlineLogin: boolean }) =>
      service.ready$.value === 'failed' || (service.offlineLogin && !hub.isOffline());
    if (hub.isReset || isBehind(hub)) hub.checkForNotify();
    else if (!isBehind(this)) return false;
    void this.loginUser();
    return true;
  }

  async getClaims(): Promise<void> {
    const where = 'chat-auth.service.getClaims()';
    const { authentication } = getSdkConfig();
    let problem = 'Not Logged In';
    log.info(where);
    try {
      const claims = await withRetries(`[${where}]`, () => authentication.whoAmI());
      // A proxy may have answered with a page of its own.
      if (claims && !claims.principalId) throw new Error(problem);
      problem = 'Error getting token from store';
      const token = claims && (await authentication.getToken());
      problem = 'No Token in Local Store';
      if (!token) throw new Error(problem);
      this.accountId = this.#hub.accountId = claims.accountId;
      if (this.user?.userId !== claims.principalId) this.user = getUserFromClaims(claims);
      this.userId = claims.principalId;
    } catch (error) {
      log.error(`${where}: ${problem}`, error);
      return this.ready$.fail(`${where} - ${problem}`);
    }
    this.ready$.next('ready');
  }

  reset(): void {
    this.user = null;
    this.ready$.next('waiting');
  }

  async refreshToken(): Promise<Token> {
    return getSdkConfig().authentication.refresh();
  }

  /** Asks once whether the user may edit and delete messages. Without an answer, the next call asks again. */
  async getEditDeletePolicy(): Promise<void> {
    const where = 'chat-auth.service.getEditDeletePolicy()';
    await this.whenSignedIn();
    if (this.allowEditDelete !== null) return;
    this.allowEditDelete = false;
    const resource = `chat.${build.settings.apiDomain}/2017-09-01/conversations/1234/messages/1234`;
    try {
      const { results } = await withRetries(`[${where}]`, () =>
        getSdkConfig().authentication.testPolicy({ resources: [{ resource, action: 'PUT' }] }),
      );
      const effect = results?.find((result) => result.resource === resource)?.effect;
      this.allowEditDelete = effect === 'ImplicitAllow' || effect === 'ExplicitAllow';
    } catch (error) {
      log.error(`${where}: Error`, error);
      const status = statusOf(error) ?? 0;
      // Neither an outage nor an expired token says anything about the user.
      if (!status || status === 401 || status >= 500) this.allowEditDelete = null;
    }
    if (this.allowEditDelete) this.triggerChangeDetection$.next();
  }

  /** Whether there is a token, and with it the hub's clients. */
  get isSignedIn(): boolean {
    return this.ready$.value === 'ready' && !this.offlineLogin && Boolean(this.#hub.chat);
  }

  /** Whether the sign-in is still under way, and nothing has failed. */
  get isSigningIn(): boolean {
    return !this.isSignedIn && this.ready$.value !== 'failed' && this.#hub.ready$.value !== 'failed';
  }

  /**
   * Whether the user is known. On a new device, waits for the start that is under way; false if the page ends first.
   */
  async knowsUser(): Promise<boolean> {
    const starts$ = merge(
      this.ready$.pipe(filter((state) => state !== 'waiting')),
      this.#hub.ready$.pipe(filter((state) => state === 'failed')),
    );
    const look = async () => {
      await this.#recallUser();
      if (!this.userId) await firstValueFrom(starts$);
    };
    if (!this.userId) await firstValueFrom(merge(look(), fromEvent(window, 'pagehide')));
    return Boolean(this.userId);
  }

  /** Waits for the sign-in, also over a start without a network. */
  async whenSignedIn(): Promise<void> {
    if (!this.isSignedIn) await firstValueFrom(this.ready$.pipe(filter(() => this.isSignedIn)));
  }
}
