import type { NetworkDetails } from '../helper/network.ts';
import { log } from '../log.ts';
import { HttpStatus, storageKeys } from '../model/constants.ts';
import { logTexts } from '../model/log-texts.ts';
import { listOf, messageOf, recordOf, textOf } from '../model/outside.ts';
import type { EmergencyLocation, LisParams } from '../model/records.ts';
import { LocalStorageService } from '../saved.ts';
import { LocationToken } from '../token.ts';
import {
  createFullAddress,
  mapAddressBookEntry,
  readAcceptance,
  readFinding,
  readRefusal,
} from './lis-answers.ts';
import { lastMissing, presentNetwork, ProviderError } from './provider.ts';
import type { Finding, Provider, Provisioned } from './provider.ts';
import { bearer, bodyOf, HttpFailure, send, sendForJson, type ProviderRequest } from './request.ts';
import { retrying, serverErrorRetry, unreachableRetry } from './retry.ts';

/** A location information service. It has an address book of its own for the user. */
export class LISLocationService implements Provider {
  readonly type = 'LIS';
  readonly texts = 'lis';
  readonly saved: LocalStorageService;
  readonly token = new LocationToken(storageKeys.lisToken);
  readonly read = readFinding;
  #params: LisParams;

  constructor(params: LisParams) {
    this.#params = params;
    this.saved = new LocalStorageService(params.nai);
  }

  missingParameter(): string | undefined {
    return lastMissing({ URL: this.#params.url, token: this.#params.accessTokenKey });
  }

  async requestLocation(signal: AbortSignal): Promise<Finding | undefined> {
    const tag = '[LISLocationService.requestLocation]:';
    const { nai, network_zone_id } = this.#params;
    try {
      const details = presentNetwork();
      const { ssid, mac, ipv4, ipv6 } = details;
      const network = { mac_address: mac, nai, ip4: ipv4, ip6: ipv6, ...attachment(details) };
      const body = { network, network_zone_id };
      log.info(`${tag} LIS ${logTexts.requestStarted}`, JSON.stringify({ ssid, ...body }));
      const ask = () => this.#ask('location-detect', { body, signal });
      const reach = () =>
        retrying(unreachableRetry, 'Retrying request location for network not available...', signal, ask);
      return readFinding(
        await retrying(serverErrorRetry, 'Retrying request locations for server error...', signal, reach),
        true,
      );
    } catch (failure) {
      signal.throwIfAborted();
      log.error(`${tag} Failed to request location `, described(failure));
      const { data } = bodyOf(failure);
      if (data && recordOf(data).location_detected !== true) return undefined;
      throw new ProviderError('RequestLocationError', failure);
    }
  }

  async setLocation(entered: EmergencyLocation): Promise<Provisioned> {
    const tag = '[LISLocationService.setLocation]:';
    try {
      const details = presentNetwork();
      const { ssid, type, bssid, gwmac, mac } = details;
      log.info(`${tag} Set Location started`, JSON.stringify({ ssid, type, bssid, gwmac, ...entered }));
      const body = {
        network: { mac_address: mac, nai: this.#params.nai, ...attachment(details) },
        remember_network: true,
        remember_for_duration: '24h',
        ...(await this.#addressMembers(entered)),
      };
      return readAcceptance(await this.#ask('location-assign', { body }));
    } catch (failure) {
      log.error(`${tag} ${logTexts.saveFailed}`, described(failure));
      const { data, reason } = bodyOf(failure);
      if (data) return readRefusal(recordOf(data));
      throw new ProviderError('OtherError', failure, textOf(reason));
    }
  }

  async getLocation(id: string): Promise<EmergencyLocation | undefined> {
    log.info('[LISLocationService.getLocation]: Get location started for ', id);
    try {
      return mapAddressBookEntry((await this.#ask(entryPath(id), { method: 'GET' })).data);
    } catch (failure) {
      log.error('[LISLocationService.getLocation]: Failed to get location ', messageOf(failure));
      if (failure instanceof HttpFailure && failure.status === HttpStatus.NotFound) return undefined;
      throw new ProviderError('GetLocationError', failure);
    }
  }

  async getAllLocations(signal: AbortSignal): Promise<EmergencyLocation[]> {
    const tag = '[LISLocationService.getAllLocations]:';
    const note = 'Retrying get all locations...';
    log.info(`${tag} Get All locations started`);
    try {
      const ask = () => this.#ask('address-book?_page=1&_page_size=100', { method: 'GET', signal });
      const insist = () => retrying(serverErrorRetry, note, signal, ask);
      return listOf((await retrying(unreachableRetry, note, signal, insist)).data).map(mapAddressBookEntry);
    } catch (failure) {
      signal.throwIfAborted();
      log.error(`${tag} Failed to get all locations`, messageOf(failure));
      throw new ProviderError('FetchAllLocationError', failure);
    }
  }

  async deleteLocation(id: string): Promise<void> {
    const tag = '[LISLocationService.deleteLocation]:';
    log.info(`${tag} Delete location started for `, id);
    try {
      await send(`${this.#params.url}/eljs/${entryPath(id)}`, { method: 'DELETE', headers: this.#headers() });
      log.info(`${tag} Delete location successful `, id);
    } catch (failure) {
      log.error(`${tag} Failed to delete location`, described(failure));
      throw new ProviderError('DeleteLocationError', failure);
    }
  }

  /**
   * The address as the service takes it: the id of the address book's entry if the user hasn't changed it, else
   * the fields.
   */
  async #addressMembers(entered: EmergencyLocation): Promise<object> {
    const { emergencyLocationId: id, locationInfo = '', ...address } = entered;
    const entry = id ? await this.getLocation(id) : undefined;
    if (entry && createFullAddress(entry) === createFullAddress(entered))
      return { emergency_location_id: id };
    return { full_address: createFullAddress(address), address: { location: locationInfo } };
  }

  #ask(path: string, request: Omit<ProviderRequest, 'headers'>): Promise<Record<string, unknown>> {
    return sendForJson(`${this.#params.url}/eljs/${path}`, { ...request, headers: this.#headers() });
  }

  /** Read each time, as the host may renew the token at any moment. */
  #headers(): Record<string, string> {
    return bearer(localStorage.getItem(this.#params.accessTokenKey));
  }
}

const entryPath = (id: string) => `address-book/${encodeURIComponent(id)}`;
const attachment = ({ bssid, gwmac }: NetworkDetails) => (bssid ? { bssid } : { gateway_mac_address: gwmac });
const described = (failure: unknown) => JSON.stringify([messageOf(failure), bodyOf(failure)]);
