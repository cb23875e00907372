import { html, nothing } from 'lit';
import { services } from '../../services/index.ts';
import { t } from '../../services/texts.ts';
import '../../ui-kit/avatar.ts';
import { icon } from '../../ui-kit/svg.ts';
import type { Pictured } from '../contract.ts';
import type { InfoPanel } from '../panel.ts';

export function pictureOf({ imgName, imgSrc }: Pictured) {
  if (imgName) return html`<vx-svg .iconName=${imgName}></vx-svg>`;
  return typeof imgSrc === 'string' ? html`<vx-svg .fileSrc=${imgSrc}></vx-svg>` : nothing;
}

/** A member's name; the number of one who is reached by text message. */
export function nameOf({ content }: InfoPanel, userId: string): string {
  return userId === content.members.smsMember ? userId : (services.directory.displayNames.get(userId) ?? '');
}

export function avatarOf(panel: InfoPanel, userId: string, pixels: 50 | 150) {
  if (userId === panel.content.members.smsMember) return html`<span class="info-sms">${icon('sms')}</span>`;
  const picture = services.directory.avatars.get(userId)?.[pixels];
  return html`<vx-avatar .userId=${userId} .name=${nameOf(panel, userId)} .imgSrc=${picture}></vx-avatar>`;
}

export const failure = (textKey: string, retry: () => unknown) =>
  html`<p class="info-failure" role="alert">
    ${t(textKey)} <button type="button" class="info-link" @click=${retry}>${t('wz_chat.retry')}</button>
  </p>`;

/** Stands for a list that is loading. Offline nothing is loaded: the panel begins anew when the network is back. */
export function waiting() {
  const text = t(services.hub.isOffline() ? 'wz_chat.deviceOfflineFunctionalityLimited' : 'wz_chat.loading');
  return html`<p class="info-waiting" role="status">${text}</p>`;
}
