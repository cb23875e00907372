import { html, type TemplateResult } from 'lit/html.js';
import { LocationScreen } from '../model/constants.ts';
import type { EmergencyLocation } from '../model/records.ts';
import { pin } from '../pin.ts';
import { state } from '../state.ts';
import { t } from '../texts.ts';
import { addressView } from './address.ts';

const showAddLocation = () => state.currentScreen$.next(LocationScreen.SetLocation);

/** Shows the location exactly as an emergency call would carry it now. */
export function currentView(location: EmergencyLocation | undefined): TemplateResult {
  return html`<section class="raybaum-current" aria-label=${t('currentLocation')}>
    <h3>${t('currentLocation')}</h3>
    <div class="raybaum-card">
      ${pin(Boolean(location))} ${location ? addressView(location) : html`<p>${t('locationNotDetected')}</p>`}
      <button type="button" class="button ${location ? '' : 'highlight'}" @click=${showAddLocation}>
        ${t(location ? 'edit' : 'add')}
      </button>
    </div>
  </section>`;
}
