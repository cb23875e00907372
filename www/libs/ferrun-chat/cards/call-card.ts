import { html } from 'lit';
import { dialAddress } from '../../../host/dial-address.ts';
import { shortTime } from '../helpers/dates.ts';
import type { MissedCall } from '../message-item/content/bodies.ts';
import { t } from '../services/texts.ts';
import { icon } from '../ui-kit/svg.ts';
import { launchDialer } from './actions/action-card-helper.ts';
import type { CardHost } from './card-host.ts';
import { isRepeated } from './directives.ts';

/** A missed call, with the button that calls back. */
export function callCard(
  { from, fromName, createdOn }: MissedCall,
  locale: string | undefined,
  host: CardHost | undefined,
) {
  const line = (className: string, text: string) => html`<div class=${className} title=${text}>${text}</div>`;
  return html`<app-call-card data-e2e="call-card">
    <span class="call-card-icon-missed-call">${icon('avatar-external')}</span>
    <div class="call-card-info">
      ${line('call-card-title', t('wz_chat.missedCall'))}
      ${line('call-card-detail', `${t('wz_chat.calledAt')} ${shortTime(createdOn, locale)}`)}
      ${line('call-card-detail', fromName)}
    </div>
    <button
      type="button"
      class="call-card-button chat-ulmet-app-button primary-green card-round-button"
      data-e2e="call-card-button"
      aria-label=${t('wz_chat.call')}
      ?disabled=${!host || !dialAddress(from)}
      @click=${(click: MouseEvent) => isRepeated(click) || launchDialer(host!, from, { title: t('wz_chat.call') })}
    >
      ${icon('call-bold')}
    </button>
  </app-call-card>`;
}
