import { firstValueFrom, skip, Subject, takeUntil, timer } from 'rxjs';
import { current } from './current.ts';
import { networkId } from './helper/network.ts';
import { log } from './log.ts';
import { ProvisionCode } from './model/constants.ts';
import { addressText, type EmergencyLocation, type SetLocationResult } from './model/records.ts';
import {
  isExpired,
  isUnanswered,
  type Finding,
  type Provider,
  type Provisioned,
} from './providers/provider.ts';
import { state } from './state.ts';

/** Timeout in ms for the provider's next location, which shows whether a save without a response has worked. */
const lookTime = 10_000;

type Answer = Awaited<ReturnType<Provider['requestLocation']>>;

/** Sends all requests to the configured provider. There is one request at a time, and only the latest counts. */
class LocationService {
  #request: AbortController | undefined;
  /** How many saves are running. */
  #saves = 0;
  #savesBegun = 0;
  #publishedSave = 0;

  /** Emits when the provider must be asked again, as a save has published nothing. */
  readonly requestWanted$ = new Subject<void>();
  /** Emits when a location was stored that did not become the current one. */
  readonly savedChanged$ = new Subject<void>();

  get isBusy(): boolean {
    return Boolean(this.#request) || this.#saves > 0;
  }

  /** Asks the provider for the location. Answers whether the request was still the latest one. */
  requestLocation(): Promise<boolean> {
    return this.#ask((provider, signal) => provider.requestLocation(signal));
  }

  /**
   * For a virtual desktop, which has no network to ask about: saves the same address again, which brings a new
   * reference. If the provider refuses it now, there is no location any more.
   */
  renewLocation({ location }: Finding): Promise<boolean> {
    return this.#ask(async (provider) => acceptedIn(await provider.setLocation(location)));
  }

  /** Saves an address. If the response is lost, the provider's next location shows whether it was saved. */
  async setLocation(entered: EmergencyLocation): Promise<SetLocationResult> {
    try {
      return await this.#save(entered);
    } catch (failure) {
      if (!isUnanswered(failure) || state.isVirtualEnv) throw failure;
      const news$ = current.currentLocation$.pipe(skip(1), takeUntil(timer(lookTime)));
      const location = await firstValueFrom(news$, { defaultValue: undefined });
      if (!location || lineOf(location) !== lineOf(entered)) throw failure;
      return { provisionCode: ProvisionCode.Valid, location };
    }
  }

  /** The address is stored and published only if the provider accepts it, with a reference that hasn't expired. */
  async #save(entered: EmergencyLocation): Promise<SetLocationResult> {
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
      // A later save, from a page that was opened again, has already been published.
      const isOvertaken = turn < this.#publishedSave;
      if (!isOvertaken) provider.saved.saveLocation(finding.location, network);
      if (situation.aborted || isOvertaken) {
        this.savedChanged$.next();
        // On the same network, the provider's last response may be from before the save.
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

  /** The provider's last answer in the virtual environment, even if it has expired. */
  storedFinding(): Finding | undefined {
    return state.provider?.read(state.provider.saved.getVirtualLocation());
  }

  getVirtualEnviromentLocation(): void {
    log.info('[LocationService.getVirtualEnviromentLocation]: Reading the stored location');
    if (state.provider) publish(state.provider, this.storedFinding(), current.situation);
  }

  /**
   * Asks the provider and publishes the response. If another request or a save has superseded this one, returns false
   * and never rejects.
   */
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
      throw failure;
    } finally {
      if (this.#request === request) this.#endRequest();
    }
  }

  /** Ends the running request, and answers whether there was one. */
  #endRequest(): boolean {
    const request = this.#request;
    this.#request = undefined;
    request?.abort();
    return Boolean(request);
  }
}

const lineOf = (location: EmergencyLocation) => addressText(location).toLowerCase();

const presentNetworkId = () => networkId(state.currentNetwork$.value);

/**
 * The accepted location; undefined if the address was refused. Throws if the answer is neither a refusal nor
 * usable.
 */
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
