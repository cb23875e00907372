import { common } from '../authentication/authentication-service.g.ts';
import type {
  AssumeRoleTokenPostRequest,
  AuthenticationCalls,
  Claims,
  PolicyTestRequest,
  Token,
} from '../authentication/records.ts';
import { client } from './client.ts';
import { Config } from './config.ts';
import type { HttpResponse } from './http.ts';
import { inTime } from './in-time.ts';
import { newestOf, renew } from './refresh.ts';
import { HostCache, ServiceRequester, type CallOptions, type RequesterParams } from './requester.ts';
import type { StorageAsync } from './storage.ts';
import type { Params } from './table.ts';

export type { Claims, Token };

interface AuthenticationParams extends Partial<RequesterParams> {
  serviceRequester?: ServiceRequester;
  store?: StorageAsync;
}

type Grant<Fields extends keyof Params<typeof common.createToken>> = Pick<
  Params<typeof common.createToken>,
  Fields
>;

interface LoginParams {
  user?: Grant<'username' | 'password' | 'accountId'>;
  client?: Grant<'clientId' | 'clientSecret' | 'accountId'>;
  code?: Grant<'code' | 'clientId' | 'redirectUri' | 'scope' | 'codeVerifier'>;
}

const noStorage =
  'No storage provider is set. You must specify a storage provider to hand in the token yourself';
const noToken =
  'No token passed and no token could be found in localstorage. Please login and / or pass a valid token';

/** The number of logouts. It is the same for all services: one may log out while another renews the token. */
let logouts = 0;

/**
 * Signs in, stores the token and renews it. Its own requests don't use the transport's bearer header, so that
 * renewing a token never waits for a token.
 */
export class AuthenticationService extends client<typeof common, AuthenticationCalls>(
  'Authentication',
  common,
) {
  static tokenKey = '@vorlund/token';
  /** Called at each renewal, whoever has asked for it. For owners of copies. */
  static onRenewal?: (renewed: Token) => void;
  /** Called when the stored token can't be renewed any more: the user has to sign in again. */
  static onLoss?: () => void;

  store?: StorageAsync;

  constructor(params: AuthenticationParams = {}) {
    const http = params.http ?? Config.http;
    const hostCache = params.hostCache ?? new HostCache({ http });
    const serviceRequester =
      params.serviceRequester ??
      new ServiceRequester({ service: 'Authentication', noCacheFetch: true, ...params, http, hostCache });
    super({ serviceRequester });
    this.store = params.store ?? Config.storage;
  }

  async login({ user, client, code }: LoginParams): Promise<Token> {
    if (user) return this.setToken(await this.createToken({ grantType: 'password', ...user }));
    if (client) return this.setToken(await this.createToken({ grantType: 'client_credentials', ...client }));
    if (code) return this.setToken(await this.createToken({ grantType: 'authorization_code', ...code }));
    throw new Error('No credentials supplied');
  }

  async guestLogin(params: Params<typeof common.createGuestToken>): Promise<Token> {
    return this.setToken(await this.createGuestToken(params));
  }

  logout(): Promise<void> {
    logouts++;
    return this.#forget();
  }

  async #forget(): Promise<void> {
    const names = ['access_token', 'refresh_token', 'token_type', 'original_token', ''];
    await Promise.all(names.map((name) => this.store?.removeItem(keyOf(name))));
  }

  /** Keeps the token, or what came of it since: an older copy would sign the user out at the next start. */
  async setToken(token: Token): Promise<Token> {
    const newest = newestOf(token);
    await Promise.all([
      this.store?.setItem(keyOf('access_token'), newest.access_token),
      this.store?.setItem(keyOf('refresh_token'), newest.refresh_token),
      this.store?.setItem(keyOf('token_type'), newest.token_type),
      this.store?.setItem(keyOf(''), JSON.stringify(newest)),
    ]);
    return newest;
  }

  async getToken(token?: Token): Promise<Token | undefined> {
    if (token) return token;
    if (!this.store) throw new Error(noStorage);
    const text = await this.store.getItem(keyOf(''));
    return text ? (JSON.parse(text) as Token) : undefined;
  }

  async hasToken(): Promise<boolean> {
    return Boolean(await this.getToken());
  }

  async refresh(token?: Token): Promise<Token> {
    const logoutsBefore = logouts;
    const held = await this.getToken(token);
    if (!held) throw new Error(noToken);
    const exchange = async (newest: Token) => {
      // A copy of the caller's own has nothing to do with the stored token.
      const replaced = token ? undefined : await this.#storedSince(held);
      return replaced ?? this.#exchange(newest, !token);
    };
    return renew(held, exchange, async (renewed) => {
      AuthenticationService.onRenewal?.(renewed);
      // An answer that comes after a logout must neither undo it nor replace the next user's token.
      const isWanted = logouts === logoutsBefore || (await this.#holdsLineOf(held));
      return isWanted ? this.setToken(renewed) : renewed;
    });
  }

  async #holdsLineOf(token: Token): Promise<boolean> {
    const stored = await this.getToken().catch(() => undefined);
    return stored !== undefined && newestOf(stored).refresh_token === newestOf(token).refresh_token;
  }

  /** The stored token, if another call or window has put it in the place of the one that was read before. */
  async #storedSince(held?: Token): Promise<Token | undefined> {
    const stored = await this.getToken();
    return stored?.refresh_token === held?.refresh_token ? undefined : stored;
  }

  async #exchange({ refresh_token: refreshToken, scope }: Token, isStored: boolean): Promise<Token> {
    try {
      // With a time limit, as the requests of all windows wait for this answer.
      const named = { refreshToken, ...(scope && { scope }) };
      const renewed = await inTime(this.createToken({ grantType: 'refresh_token', ...named }));
      // A service that names no new refresh token goes on taking the old one.
      return { ...renewed, refresh_token: renewed.refresh_token || refreshToken };
    } catch (failure) {
      if (!isStatus(failure, 401, 403)) throw failure;
      // By now, the store may have another token. That one must not be deleted because an old copy was refused.
      const stored = await this.getToken().catch(() => undefined);
      const isOther = stored && newestOf(stored).refresh_token !== refreshToken;
      if (isOther && isStored) return stored;
      if (!isOther) await this.#forget().catch(() => undefined);
      if (!isOther && isStored) AuthenticationService.onLoss?.();
      throw failure;
    }
  }

  whoAmI(token?: Token): Promise<Claims> {
    return this.#authorized((options) => this.getClaims({ options }), token);
  }

  /** Changes to another account or a lower role, until `revertRole`. */
  async assumeRole(body: AssumeRoleTokenPostRequest, token?: Token): Promise<Token> {
    return this.executeWithRetry(async (current) => {
      const assumed = await this.createTokenWithAssumedRole({ body, options: bearer(current) });
      const original = await this.store?.getItem(keyOf(''));
      if (original) await this.store?.setItem(keyOf('original_token'), original);
      return this.setToken(assumed);
    }, token);
  }

  async revertRole(): Promise<Token> {
    if (!this.store) throw new Error(noStorage);
    const original = await this.store.getItem(keyOf('original_token'));
    if (!original) throw new Error('Original token not found');
    this.store.removeItem(keyOf('original_token')).catch(() => undefined);
    return this.setToken(JSON.parse(original) as Token);
  }

  /** Asks even without a token: the answer is then the service's refusal. */
  async testPolicy(body: PolicyTestRequest) {
    return this.evaluatePolicy({ body, options: bearer((await this.getToken()) ?? { access_token: '' }) });
  }

  getSamlIdentityProvider(identityProviderId: string, token?: Token) {
    return this.#authorized((options) => this.getIdentityProvider({ identityProviderId, options }), token);
  }

  getSamlIdentityProviders(token?: Token) {
    return this.#authorized((options) => this.getIdentityProviders({ options }), token);
  }

  createSamlIdentityProvider(body: object, token?: Token) {
    return this.#authorized((options) => this.createIdentityProvider({ body, options }), token);
  }

  updateSamlIdentityProvider(identityProviderId: string, body: object, token?: Token) {
    return this.#authorized(
      (options) => this.updateIdentityProvider({ identityProviderId, body, options }),
      token,
    );
  }

  deleteSamlIdentityProvider(identityProviderId: string, token?: Token) {
    return this.#authorized((options) => this.deleteIdentityProvider({ identityProviderId, options }), token);
  }

  #authorized<T>(call: (options: CallOptions) => Promise<T>, token?: Token): Promise<T> {
    return this.executeWithRetry((current) => call(bearer(current)), token);
  }

  /** Calls the function with the given or stored token. After a 401, calls it once more with a renewed token. */
  async executeWithRetry<T>(call: (token?: Token) => Promise<T>, token?: Token): Promise<T> {
    const held = await this.getToken(token);
    try {
      return await call(held);
    } catch (failure) {
      if (!isStatus(failure, 401)) throw failure;
    }
    return call((!token && (await this.#storedSince(held))) || (await this.refresh(token)));
  }
}

const keyOf = (name: string): string => AuthenticationService.tokenKey + (name && `.${name}`);

function bearer(token?: Pick<Token, 'access_token'>): CallOptions {
  if (!token) throw new Error(noToken);
  return { headers: { 'content-type': 'application/json', authorization: `Bearer ${token.access_token}` } };
}

const isStatus = (failure: unknown, ...statuses: number[]): boolean =>
  statuses.includes((failure as Partial<HttpResponse> | undefined)?.statusCode ?? 0);
