import type { NetworkDetails } from '../helper/network.ts';
import { log } from '../log.ts';
import { heldPlusPath, HttpStatus, NetworkType, storageKeys } from '../model/constants.ts';
import { logTexts } from '../model/log-texts.ts';
import { messageOf, textOf, textsOf } from '../model/outside.ts';
import type { EmergencyLocation, RedSkyParams } from '../model/records.ts';
import { LocalStorageService } from '../saved.ts';
import { state } from '../state.ts';
import { LocationToken } from '../token.ts';
import { lastMissing, presentNetwork, ProviderError } from './provider.ts';
import type { Finding, Provider, Provisioned } from './provider.ts';
import { readFinding, readProvisioned } from './redsky-answers.ts';
import { bearer, bodyOf, HttpFailure, sendForJson } from './request.ts';
import { retrying, unreachableRetry } from './retry.ts';

const loginRetry = { ...unreachableRetry, wait: 2000 };
const unknownDevice = 'held device does not exist';

/** RedSky's HELD+ interface. A device logs in with the organisation's secret. */
export class RedSkyLocationService implements Provider {
  readonly type = 'RedSky';
  readonly texts = 'redSky';
  readonly saved: LocalStorageService;
  readonly token = new LocationToken(storageKeys.redSkyToken);
  readonly read = readFinding;
  #params: RedSkyParams;
  #access: { token: string; expires: number; identifier: string } | undefined;

  constructor(params: RedSkyParams) {
    this.#params = params;
    this.saved = new LocalStorageService(params.userId, 'locationName');
  }

  missingParameter(): string | undefined {
    const { url, heldOrgId, secret, userId } = this.#params;
    return lastMissing({ URL: url, heldOrgId, secret, userId });
  }

  logout(): void {
    this.#access = undefined;
  }

  async requestLocation(signal: AbortSignal): Promise<Finding | undefined> {
    const details = presentNetwork();
    await this.#logIn(signal);
    signal.throwIfAborted();
    const body = { ...networkMembers(details), ipv4: details.ipv4, ipv6: details.ipv6 };
    log.info(
      `[RedSkyLocationService.requestLocation]: Redsky ${logTexts.requestStarted}`,
      JSON.stringify({ ssid: details.ssid, ...body }),
    );
    try {
      const ask = () => this.#post('requestLocation', body, signal);
      const answer = await retrying(unreachableRetry, 'Retrying request location...', signal, ask);
      if (!textsOf(answer.locationResponse).locationURI) throw new Error('The answer has no reference');
      const finding = readFinding(answer, true);
      if (finding)
        log.info('Location found in RedSky server - Location name: ', finding.location.locationName);
      else log.info('Location not found in RedSky server');
      return finding;
    } catch (failure) {
      signal.throwIfAborted();
      const reason = textOf(bodyOf(failure).reason) ?? messageOf(failure);
      log.error('[LocationService.requestLocation]: Failed to request location', JSON.stringify(reason));
      throw new ProviderError('RequestLocationError', failure, reason);
    }
  }

  async setLocation(entered: EmergencyLocation): Promise<Provisioned> {
    const { locationName = '', locationInfo = '', street = '', city = '' } = entered;
    const { state: region = '', postalCode = '', country = '' } = entered;
    const tag = '[RedSkyLocationService.setLocation]:';
    try {
      const details = presentNetwork();
      const network = state.isVirtualEnv ? {} : networkMembers(details);
      const body = {
        ...network,
        locationName,
        locationInfo,
        street,
        city,
        state: region,
        postalCode,
        country,
      };
      await this.#logIn();
      log.info(`${tag} Set Location started`, JSON.stringify({ ssid: details.ssid, ...body }));
      return readProvisioned(await this.#post('setLocation', body));
    } catch (failure) {
      const reason = textOf(bodyOf(failure).reason) ?? messageOf(failure);
      log.error(`${tag} ${logTexts.saveFailed}`, JSON.stringify(reason));
      throw new ProviderError('OtherError', failure, reason);
    }
  }

  async getAllLocations(): Promise<EmergencyLocation[]> {
    return this.saved.getLocations();
  }

  async deleteLocation(key: string): Promise<void> {
    this.saved.deleteLocation(key);
  }

  /** Sends a request, and again under a new login when the service no longer knows the last one. */
  async #post(operation: string, body: object, signal?: AbortSignal): Promise<Record<string, unknown>> {
    try {
      return await this.#send(operation, body, signal);
    } catch (failure) {
      if (this.#access) throw failure;
      await this.#logIn(signal);
      return this.#send(operation, body, signal);
    }
  }

  async #send(operation: string, body: object, signal?: AbortSignal): Promise<Record<string, unknown>> {
    const headers = bearer(this.#access?.token);
    try {
      const answer = await sendForJson(`${this.#params.url}${heldPlusPath}/${operation}`, {
        headers,
        body,
        signal,
      });
      const { reason, locationResponse, provisionResult } = answer;
      if (!reason || locationResponse || provisionResult) return answer;
      // A refusal with a successful HTTP status.
      throw new HttpFailure(HttpStatus.BadRequest, JSON.stringify(answer));
    } catch (failure) {
      const isRefused = failure instanceof HttpFailure && failure.status === HttpStatus.Unauthorized;
      if (isRefused || textOf(bodyOf(failure).reason)?.toLowerCase() === unknownDevice) this.logout();
      throw failure;
    }
  }

  /**
   * Logs in. Retries are made only with a signal, and until that ends: without one, a user is waiting in front of
   * a form.
   */
  async #logIn(signal?: AbortSignal): Promise<void> {
    const { url, heldOrgId, userId, secret } = this.#params;
    const identifier = userId + (state.currentNetwork$.value?.instanceId || 'virtual');
    if (this.#access?.identifier === identifier && this.#access.expires > Date.now()) return;
    log.info('[RedskyAuthService.login]: RedSky login started');
    const body = { heldOrgId, identifier, userId, secret };
    const headers = bearer(this.#access?.token);
    const ask = () => sendForJson(`${url}/auth-service/held-plus/login`, { headers, body, signal });
    try {
      const answer = textsOf(
        await (signal ? retrying(loginRetry, 'RedSky login retry...', signal, ask) : ask()),
      );
      if (!answer.access_token) throw new Error('The answer has no access token');
      const expires = Date.now() + Number(answer.expires_in) * 1000;
      this.#access = { token: answer.access_token, expires, identifier };
      log.info('[LocationService.getAccessToken] Received RedSky access token');
    } catch (failure) {
      signal?.throwIfAborted();
      const error = new ProviderError('LoginError', failure, textOf(bodyOf(failure).detail));
      log.error('[RedskyAuthService.login]: Failed to get access token', error.detail);
      this.logout();
      throw error;
    }
  }
}

function networkMembers({ bssid, chassisID, portID }: NetworkDetails): object {
  return state.currentNetwork$.value?.type === NetworkType.WLAN ? { bssid } : { chassisID, portID };
}
