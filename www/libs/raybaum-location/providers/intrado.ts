import { log } from '../log.ts';
import { placeholderPostalCode } from '../model/constants.ts';
import { logTexts } from '../model/log-texts.ts';
import { messageOf, recordOf, textsOf, timeOf } from '../model/outside.ts';
import type { EmergencyLocation, IntradoParams, KnownLocation } from '../model/records.ts';
import { LocalStorageService } from '../saved.ts';
import { state } from '../state.ts';
import { heldRequest, readHeldAnswer, withoutColons } from './held.ts';
import { civicAddressOf, getProvisionedLocationCode, handleError, readFinding } from './intrado-answers.ts';
import { lastMissing, presentNetwork, ProviderError } from './provider.ts';
import type { Finding, Provider, Provisioned } from './provider.ts';
import { send, sendForJson } from './request.ts';
import { retrying, unreachableRetry } from './retry.ts';

/** How long after a save Intrado's answers may lack the user's own name for the place, in ms. */
const settlingTime = 6 * 60_000;

/**
 * Intrado, with HELD to ask for a location and a REST interface to register an address. All requests use the
 * company's token.
 */
export class IntradoLocationService implements Provider {
  readonly type = 'Intrado';
  readonly texts = 'intrado';
  readonly saved: LocalStorageService;
  readonly read = readFinding;
  #params: IntradoParams;
  #headers: Record<string, string>;

  constructor(params: IntradoParams) {
    this.#params = params;
    this.#headers = { AUTH_INFO: `account=${params.accountId},token=${params.token}` };
    this.saved = new LocalStorageService(params.userId, 'emergencyLocationId');
  }

  missingParameter(): string | undefined {
    const { url, fqdnUrl, accountId, token, subscriberId } = this.#params;
    return lastMissing({ URL: url, 'FQDN Url': fqdnUrl, accountId, token, subscriberId });
  }

  async requestLocation(signal: AbortSignal): Promise<Finding | undefined | 'not asked'> {
    const tag = '[IntradoLocationService.requestLocation]:';
    const { url, subscriberId, token } = this.#params;
    const network = presentNetwork();
    if (!network.gwmac || !(network.ipv4 || network.ipv6)) {
      const lack = network.gwmac ? 'missing ipv4 and ipv6:' : 'gatewaymac:';
      log.info(`${tag} HELD request insufficient network info, ${lack}`, JSON.stringify(network));
      return 'not asked';
    }
    const isResolved = state.fqdnInfo$.value?.resolved ?? false;
    const logged = heldRequest(network, isResolved, subscriberId).replace(/\s/g, '');
    log.info(`${tag} HELD ${logTexts.requestStarted}`, network.ssid, network.type, logged);
    try {
      const body = heldRequest(network, isResolved, subscriberId, token);
      const ask = () => send(`${url}/held`, { headers: this.#headers, body, signal });
      const answer = await retrying(unreachableRetry, `${tag} Retrying request location...`, signal, ask);
      log.info(`${tag} HELD response`, token ? answer.replaceAll(token, '…') : answer);
      const found = readHeldAnswer(answer);
      if (found) log.info('Location found in Intrado server - Location name: ', found.locationName);
      else log.info('Location not found in Intrado server');
      return found && { location: this.#withSaved(found) };
    } catch (failure) {
      signal.throwIfAborted();
      log.error(`${tag} Failed to request location `, messageOf(failure));
      throw new ProviderError('GetLocationError', failure);
    }
  }

  async setLocation(entered: EmergencyLocation): Promise<Provisioned> {
    const tag = '[IntradoLocationService.setLocation]:';
    const { url, subscriberId } = this.#params;
    try {
      const { type, ssid, bssid, gwmac } = presentNetwork();
      log.info(`${tag} Set Location started`, JSON.stringify({ type, ssid, bssid, gwmac, ...entered }));
      const sent = civicAddressOf(entered);
      const networkIdentifier = {
        GatewayMac: withoutColons(gwmac),
        ...(bssid && { BSSID: withoutColons(bssid) }),
      };
      const answer = await sendForJson(
        `${url}/rul/subscribers/${encodeURIComponent(subscriberId)}/remote-user-locations`,
        { headers: this.#headers, body: { civicAddress: sent, networkIdentifier } },
      );
      const answered = textsOf(recordOf(answer.address).civicAddress);
      const pc = answered.pc === placeholderPostalCode ? sent.pc : answered.pc;
      const civicAddress = { ...answered, nam: sent.nam, loc: sent.loc, pc };
      const finding = readFinding({ ...answer, address: { civicAddress } });
      return { finding, provisionCode: finding && getProvisionedLocationCode(finding.location, sent) };
    } catch (failure) {
      const error = handleError(failure);
      log.error(`${tag} ${logTexts.saveFailed}`, error.statusCode, error.message, error.messageId);
      throw error;
    }
  }

  async getAllLocations(): Promise<EmergencyLocation[]> {
    return this.saved.getDistinctLocations();
  }

  async deleteLocation(key: string): Promise<void> {
    this.saved.deleteLocation(key);
  }

  #withSaved(found: KnownLocation): KnownLocation {
    const saved = this.saved.getLocation(found.locationUri);
    const isJustSaved = Date.now() - timeOf(saved?.savedAt) < settlingTime;
    if (isJustSaved) return { ...saved, locationUri: found.locationUri };
    return found.postalCode === placeholderPostalCode ? { ...found, postalCode: saved?.postalCode } : found;
  }
}
