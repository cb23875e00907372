import { Subject } from 'rxjs';
import { current } from './current.ts';
import { networkId } from './helper/network.ts';
import { log } from './log.ts';
import { ProvisionCode } from './model/constants.ts';
import type { EmergencyLocation, SetLocationResult } from './model/records.ts';
import {
  isExpired,
  isUnanswered,
  type Finding,
  type Provider,
  type Provisioned,
} from './providers/provider.ts';
import { state } from './state.ts';

type Answer = Awaited<ReturnType<Provider['requestLocation']>>;

/** The one road to the configured provider. One request is out at a time, and only the newest counts. */
class LocationService {
  #request: AbortController | undefined;
  /** Those that are running. */
  #saves = 0;
  #savesBegun = 0;
  #publishedSave = 0;

  /** After a save that published nothing, the provider must be asked again. */
  readonly requestWanted$ = new Subject<void>();
  /** A location was kept that did not become the current one. */
  readonly savedChanged$ = new Subject<void>();

  get isBusy(): boolean {
    return Boolean(this.#request) || this.#saves > 0;
  }

  /** Whether its answer counted. */
  requestLocation(): Promise<boolean> {
    return this.#ask((provider, signal) => provider.requestLocation(signal));
  }

  /**
   * A virtual desktop has no network to ask about: saving the same address again brings a new reference. One that the
   * provider refuses by now is no location any more.
   */
  renewLocation({ location }: Finding): Promise<boolean> {
    return this.#ask(async (provider) => acceptedIn(await provider.setLocation(location)));
  }

  /** Only an address that the provider has accepted, with a reference that lasts, is kept and published. */
  async setLocation(entered: EmergencyLocation): Promise<SetLocationResult> {
    const { provider } = state;
    if (!provider) throw new Error('No provider is configured');
    const { situation } = current;
    const network = presentNetworkId();
    const turn = ++this.#savesBegun;
    let owesRequest = this.#endRequest();
    this.#saves++;
    try {
      const provisioned = await provider.setLocation(entered);
      const { provisionCode, addressList = [] } = provisioned;
      const finding = acceptedIn(provisioned);
      if (!finding) return { provisionCode, addressList };
      // The page was closed on this save, and the user has made another since.
      const isOvertaken = turn < this.#publishedSave;
      if (!isOvertaken) provider.saved.saveLocation(finding.location, network);
      if (situation.aborted || isOvertaken) {
        this.savedChanged$.next();
        // Back on that network, what the provider has said of it meanwhile may be from before the save.
        if (network === presentNetworkId()) this.requestWanted$.next();
      } else {
        owesRequest = false;
        this.#publishedSave = turn;
        this.#endRequest();
        take(provider, finding, situation);
      }
      return { provisionCode, location: finding.location };
    } catch (failure) {
      owesRequest ||= isUnanswered(failure);
      throw failure;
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

  /** A question that was overtaken, by another or by a save, neither answers nor fails. */
  async #ask(question: (provider: Provider, signal: AbortSignal) => Promise<Answer>): Promise<boolean> {
    const { provider } = state;
    if (!provider) return false;
    this.#endRequest();
    const request = (this.#request = new AbortController());
    const { signal } = request;
    current.situation.addEventListener('abort', () => this.#endRequest(), { signal });
    try {
      const finding = await question(provider, signal);
      if (signal.aborted) return false;
      if (finding === 'not asked') return true;
      if (finding && isExpired(finding)) throw new Error('The location has expired');
      if (finding) provider.saved.saveLocation(finding.location, presentNetworkId());
      take(provider, finding, signal);
      return true;
    } catch (failure) {
      if (signal.aborted) return false;
      // The last answer about this place holds until it runs out. Hosts hear that there is none.
      if (!current.location) current.publish(undefined, signal);
      throw failure;
    } finally {
      if (this.#request === request) this.#endRequest();
    }
  }

  /** Whether one was running. */
  #endRequest(): boolean {
    const request = this.#request;
    this.#request = undefined;
    request?.abort();
    return Boolean(request);
  }
}

const presentNetworkId = () => networkId(state.currentNetwork$.value);

/** Nothing for an address that was refused. An answer that is neither a refusal nor of any use is a failure. */
function acceptedIn({ provisionCode, finding }: Provisioned): Finding | undefined {
  if (provisionCode === undefined) throw new Error('The result is unknown');
  if (provisionCode > ProvisionCode.Corrected) return undefined;
  if (!finding || isExpired(finding)) throw new Error('The answer has no reference');
  return finding;
}

function take(provider: Provider, finding: Finding | undefined, asked: AbortSignal): void {
  if (state.isVirtualEnv) provider.saved.saveVirtualLocation(finding?.answer);
  publish(provider, finding, asked);
}

function publish({ token }: Provider, finding: Finding | undefined, asked: AbortSignal): void {
  if (finding?.expires === undefined) token?.clear();
  else token?.save(finding.location.locationUri, finding.expires);
  current.publish(finding, asked);
}

export const locationService = new LocationService();
