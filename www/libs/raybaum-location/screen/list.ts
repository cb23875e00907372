import { html, nothing, type TemplateResult } from 'lit/html.js';
import { current } from '../current.ts';
import { addressText, joined, type EmergencyLocation, type ProviderType } from '../model/records.ts';
import { pin } from '../pin.ts';
import { state } from '../state.ts';
import { t } from '../texts.ts';
import { link } from './banners.ts';

/** By provider, what makes two locations the same. */
const identities: Record<ProviderType, (location: EmergencyLocation) => string | undefined> = {
  RedSky: ({ locationName }) => locationName,
  Intrado: addressText,
  LIS: ({ emergencyLocationId }) => emergencyLocationId,
};

export const keyOf = (location: EmergencyLocation): string =>
  location.emergencyLocationId || location.locationName || '';

export function summaryOf({ locationName, locationInfo, street, city }: EmergencyLocation): string {
  return joined(', ', locationName, locationInfo, street, city);
}

/** The user's saved locations. An answer is ignored if the page was closed or a later request was made. */
export class SavedLocations {
  all: EmergencyLocation[] = [];
  #changed: () => void;
  #reading: AbortController | undefined;
  #isGone = false;

  constructor(changed: () => void) {
    this.#changed = changed;
  }

  async updateLocations(): Promise<void> {
    this.#reading?.abort();
    if (this.#isGone) return;
    const { signal } = (this.#reading = new AbortController());
    const read = await state.provider?.getAllLocations(signal).catch(() => {
      if (signal.aborted) return;
      state.currentError$.next({ code: 'FetchAllLocationError', text: t('failedToGetLocations') });
    });
    if (signal.aborted) return;
    this.all = read ?? [];
    this.#changed();
  }

  async deleteLocation(key: string): Promise<void> {
    const code = state.currentError$.value?.code;
    if (code === 'DeleteLocationError' || code === 'FetchAllLocationError')
      state.currentError$.next(undefined);
    try {
      await state.provider?.deleteLocation(key);
      await this.updateLocations();
    } catch {
      state.currentError$.next({ code: 'DeleteLocationError', text: t('failedToDeleteLocation') });
    }
  }

  end(): void {
    this.#isGone = true;
    this.#reading?.abort();
  }

  /** All saved locations except the current one. */
  view(): TemplateResult | typeof nothing {
    if (!state.provider) return nothing;
    const identity = identities[state.provider.type];
    const own = current.location && identity(current.location);
    const others = this.all.filter((location) => !own || identity(location) !== own);
    if (!others.length) return nothing;
    return html`<section aria-label=${t('otherLocations')}>
      <h3>${t('otherLocations')}</h3>
      <ul class="raybaum-list">
        ${others.map((location) => this.#row(location))}
      </ul>
    </section>`;
  }

  #row(location: EmergencyLocation): TemplateResult {
    const summary = summaryOf(location);
    const remove = () => void this.deleteLocation(keyOf(location));
    return html`<li>
      ${pin(true, 'icon-location-grey')}
      <p title=${joined(', ', summary, location.state, location.country)}>${summary}</p>
      ${link(t('delete'), remove, `${t('delete')} ${summary}`)}
    </li>`;
  }
}
