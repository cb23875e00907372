import { html, render } from 'lit/html.js';
import { skip, Subscription, timer } from 'rxjs';
import type { Changes, Component, Emit, Inputs } from '../../elements/bridge.ts';
import { current } from '../current.ts';
import { helper } from '../helper/connection.ts';
import { log } from '../log.ts';
import { WebsocketState, type HostProduct } from '../model/constants.ts';
import type { LocationError, LocationProviderConfig } from '../model/records.ts';
import { pin } from '../pin.ts';
import { providerFor } from '../providers/index.ts';
import { deleteVirtualLocation } from '../saved.ts';
import { state } from '../state.ts';
import { setLocale, t, texts } from '../texts.ts';
import { helperTroubles, type HelperTrouble } from './helper-watch.ts';
import { Tracker } from './tracker.ts';

const version = '0.0.96';
const leavingVirtualTime = 2000;

/** In the order in which changes are applied. */
export const indicatorInputs: Inputs = {
  locale: 'state',
  host: 'state',
  virtualEnv: 'state',
  clearTokens: 'command',
  config: 'state',
};

const troubleTexts = {
  NetworkHelperNotRunning: ['Vorlund Network Helper is not running', 'serviceNotRunning'],
  NetworkHelperNotInstalled: ['Vorlund Network Helper is not installed', 'serviceNotInstalled'],
} as const;

/** Stops the indicator that is working. There can be only one, as all use the same services. */
let stopActive: (() => void) | undefined;

/** The component through which the host controls everything. It also works while the host hides it. */
export class RaybaumIndicatorComponent implements Component {
  config: LocationProviderConfig | undefined;
  locale = 'en';
  host: HostProduct = 'Ulmet';
  virtualEnv = false;

  #element: HTMLElement;
  #emit: Emit;
  #children: readonly Node[];
  #tracker = new Tracker((error) => this.#raise(error));
  #watches = new Subscription();
  #helperWatches: Subscription | undefined;

  constructor(element: HTMLElement, emit: Emit, children: readonly Node[]) {
    stopActive?.();
    stopActive = () => this.destroyed();
    this.#element = element;
    this.#emit = emit;
    this.#children = children;
    this.#watches.add(log.infoSubject$.subscribe((record) => emit('onInfoLog', record)));
    this.#watches.add(log.errorSubject$.subscribe((record) => emit('onErrorLog', record)));
    this.#watches.add(
      current.currentLocation$.pipe(skip(1)).subscribe((location) => {
        emit('onLocationChange', location);
        this.draw();
      }),
    );
  }

  /** Not together with the other changes but at once, so that no answer for the old account comes in between. */
  set clearTokens(isWanted: boolean) {
    if (!isWanted) return;
    deleteVirtualLocation();
    state.provider?.logout?.();
    this.#tracker.forget();
  }

  changed(changes: Changes): void {
    state.hostName = this.host;
    if (changes.has('locale') && this.locale && !this.config?.ignoreLocale)
      this.locale = setLocale(this.locale);
    if (!changes.has('config') && !changes.has('virtualEnv')) return;
    const wasVirtual = state.isVirtualEnv;
    this.#tracker.forget();
    state.isVirtualEnv = Boolean(this.virtualEnv);
    if (changes.has('config')) this.#applyConfig();
    if (state.isVirtualEnv) this.#leaveHelper();
    else if (state.provider) this.#useHelper();
    this.#tracker.refresh();
    if (wasVirtual && !state.isVirtualEnv) {
      this.#watches.add(timer(leavingVirtualTime).subscribe(() => void this.#tracker.request()));
    }
    state.configUpdated$.next(true);
  }

  started(): void {
    log.info('initialize: Raybaum component version:', version);
    void texts.use();
    this.#watches.add(this.#tracker.start());
    this.#watches.add(helper.learnMoreLaunched$.subscribe((url) => this.#emit('onLearnMoreClicked', url)));
  }

  draw(): void {
    const isKnown = Boolean(current.location);
    const look = `icon-location${this.host === 'Dravix' ? '-grey' : ''}${isKnown ? '' : '-alert'}`;
    render(
      html`<section class="icon-wrapper">${pin(isKnown, look)}</section>
        ${this.#children}`,
      this.#element,
    );
  }

  destroyed(): void {
    if (this.#watches.closed) return;
    this.#helperWatches?.unsubscribe();
    this.#watches.unsubscribe();
    state.provider = undefined;
  }

  #applyConfig(): void {
    log.info('[RaybaumIndicatorComponent]: Configuration received', this.config?.type);
    const provider = (state.provider = providerFor(this.config));
    helper.fqdnUrl = (this.config?.type === 'Intrado' && this.config.params.fqdnUrl) || '';
    const params = provider?.missingParameter();
    if (!params) return;
    void texts.use().then(() => {
      // No error if a location has come: an incomplete configuration is used all the same, and may be enough.
      if (!provider || provider !== state.provider || current.location) return;
      this.#raise({ code: 'ConfigError', text: t(`${provider.texts}.missingConfigParams`, { params }) });
    });
  }

  #useHelper(): void {
    helper.connect();
    if (this.#helperWatches) return;
    const states$ = helper.websocketState$;
    this.#helperWatches = states$.subscribe((next) => this.#onHelperState(next));
    this.#helperWatches.add(helperTroubles(states$).subscribe((trouble) => this.#onHelperTrouble(trouble)));
  }

  #leaveHelper(): void {
    this.#helperWatches?.unsubscribe();
    this.#helperWatches = undefined;
    helper.close();
    state.currentError$.next(undefined);
  }

  #onHelperState(next: WebsocketState): void {
    if (next === WebsocketState.None) return;
    if (next === WebsocketState.Connected) {
      if (state.currentError$.value?.code.startsWith('NetworkHelper')) state.currentError$.next(undefined);
      helper.getNetworkData();
    }
    this.#emit('onWebSocketStateChange', next);
  }

  #onHelperTrouble(code: HelperTrouble): void {
    const [note, key] = troubleTexts[code];
    log.error(note);
    this.#raise({ code, text: t(key) });
  }

  #raise(error: LocationError): void {
    this.#emit('onError', error);
    state.currentError$.next(error);
  }
}
