import { Subject } from 'rxjs';
import { current } from './current.ts';
import { networkId } from './helper/network.ts';
import { log } from './log.ts';
import { ProvisionCode } from './model/constants.ts';
import type { EmergencyLocation, SetLocationResult } from './model/records.ts';
import { isExpired, type Finding, type Provider } from './providers/provider.ts';
import { state } from './state.ts';

/** The one road to the configured provider. One request is out at a time, and only the newest counts. */
class LocationService {
  #request: AbortController | undefined;
  #saves = 0;

  /** A save has ended a request and brought no location in its place. */
  readonly requestWanted$ = new Subject<void>();
  /** A location was kept that did not become the current one. */
  readonly savedChanged$ = new Subject<void>();

  get isBusy(): boolean {
    return Boolean(this.#request) || this.#saves > 0;
  }

  /** Whether its answer counted. A request that was overtaken neither answers nor fails. */
  async requestLocation(): Promise<boolean> {
    const { provider } = state;
    if (!provider) return false;
    this.#endRequest();
    const request = (this.#request = new AbortController());
    const { signal } = request;
    current.situation.addEventListener('abort', () => this.#endRequest(), { signal });
    try {
      const finding = await provider.requestLocation(signal);
      if (signal.aborted) return false;
      if (finding === 'not asked') return true;
      if (finding && isExpired(finding)) throw new Error('The location has expired');
      if (finding) provider.saved.saveLocation(finding.location, networkId(state.currentNetwork$.value));
      publish(provider, finding, signal);
      return true;
    } catch (failure) {
      if (signal.aborted) return false;
      current.publish(undefined, signal);
      throw failure;
    } finally {
      if (this.#request === request) this.#endRequest();
    }
  }

  /** Only an address that the provider has accepted, with a reference that lasts, is kept and published. */
  async setLocation(entered: EmergencyLocation): Promise<SetLocationResult> {
    const { provider, isVirtualEnv } = state;
    if (!provider) throw new Error('No provider is configured');
    const { situation } = current;
    const network = networkId(state.currentNetwork$.value);
    let owesRequest = this.#endRequest();
    this.#saves++;
    try {
      const { finding, ...result } = await provider.setLocation(entered);
      if (result.provisionCode === undefined) throw new Error('The result is unknown');
      if (result.provisionCode > ProvisionCode.Corrected) return result;
      if (!finding || isExpired(finding)) throw new Error('The answer has no reference');
      provider.saved.saveLocation(finding.location, network);
      if (situation.aborted) {
        this.savedChanged$.next();
      } else {
        owesRequest = false;
        this.#endRequest();
        if (isVirtualEnv) provider.saved.saveVirtualLocation(finding.answer);
        publish(provider, finding, situation);
      }
      return { ...result, location: finding.location };
    } finally {
      this.#saves--;
      if (owesRequest && !situation.aborted) this.requestWanted$.next();
    }
  }

  /** What the provider last said in the virtual environment, expired or not. */
  storedFinding(): Finding | undefined {
    return state.provider?.read(state.provider.saved.getVirtualLocation());
  }

  getVirtualEnviromentLocation(): void {
    log.info('[LocationService.getVirtualEnviromentLocation]: Reading the stored location');
    if (state.provider) publish(state.provider, this.storedFinding(), current.situation);
  }

  /** Whether one was running. */
  #endRequest(): boolean {
    const request = this.#request;
    this.#request = undefined;
    request?.abort();
    return Boolean(request);
  }
}

function publish({ token }: Provider, finding: Finding | undefined, asked: AbortSignal): void {
  if (finding?.expires === undefined) token?.clear();
  else token?.save(finding.location.locationUri, finding.expires);
  current.publish(finding, asked);
}

export const locationService = new LocationService();
