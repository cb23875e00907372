/*
 * Renders what the info panel tells about a conversation. A direct chat shows cards of its
 * members, filled from the directory; any other shows the host's titles and descriptions. The
 * host's buttons follow in both cases. Presses leave as events of the panel, and no state is kept
 * here.
 */
import { html, nothing } from 'lit';
import { recordsIn } from '../../helpers/records.ts';
import { slugify } from '../../helpers/texts.ts';
import { services } from '../../services/index.ts';
import { t } from '../../services/texts.ts';
import { iconButton } from '../../ui-kit/icon-button.ts';
import type { InfoAboutButton, InfoAboutItem } from '../contract.ts';
import type { InfoPanel } from '../panel.ts';
import { avatarOf, nameOf, pictureOf } from './parts.ts';

/** The other person of a chat of two, or else what the host says about the conversation. */
export function about(panel: InfoPanel) {
  const { list, total } = panel.content.members;
  // Only the first row of a stream gets the larger heading class; the others are captions.
  const row = ({ title, description }: InfoAboutItem, at: number) =>
    html`<div class="info-fact">
      <h3 class=${panel.isStream && at === 0 ? 'info-heading' : 'info-caption'}>${title}</h3>
      <p>${description}</p>
    </div>`;
  const button = (given: InfoAboutButton) =>
    iconButton(pictureOf(given), given.title ?? '', () => panel.emit('onInfoAboutButtonClick', given.key), {
      marker: `info-about-${slugify(given.key)}`,
    });
  // The user's own card is left out, except when the total is one: otherwise a chat with nobody
  // else would show no card.
  const cards = () =>
    list.filter((id) => total === 1 || id !== services.session.userId).map((id) => personCard(panel, id));
  const buttons = recordsIn(panel.aboutButtons);
  return html`<section class="info-about">
    ${panel.isDirect ? cards() : recordsIn(panel.about).map(row)}
    ${buttons.length ? html`<div class="info-about-buttons">${buttons.map(button)}</div>` : nothing}
  </section>`;
}

function personCard(panel: InfoPanel, userId: string) {
  // The default covers only an undefined config. A host may also pass null, hence the optional
  // chaining further down.
  const { config = {}, content } = panel;
  const { emails, principalCache } = services.directory;
  // Only the cache is read, nothing is requested: for a person not yet in it, the numbers are
  // absent from this render.
  const { extension, phone, mobile } = principalCache.get(userId) ?? {};
  const [name, email, reason] = [nameOf(panel, userId), emails.get(userId), config?.singleParticipantReason];

  // Takes the number first and returns the handler, so that rendering a card doesn't start a call.
  const call = (number: string) => () => {
    panel.track('make_call', { AppFeature: 'voice', VoiceDestination: 'internal' });
    panel.emit('onCallClick', number);
  };
  // The text differs from the value only for an extension, which is shown with its abbreviation
  // but called by the bare number.
  const number = (marker: string, value: string, text = value) =>
    reachable(marker, text, config?.activatePhoneClick && call(value));
  const write = () => panel.emit('onEmailClick', email);

  // Where a detail is missing, its && yields that empty value, for which Lit shows nothing, so the
  // whole line or fact disappears.
  return html`<div class="info-person">
      ${avatarOf(panel, userId, 150)}
      <h3 class="info-heading" title=${name}>${name}</h3>
      ${reason ? html`<p title=${reason}>${reason}</p>` : nothing}
      ${name && userId !== content.members.smsMember ? html`<p>@${name}</p>` : nothing}
      ${extension && number('info-extension', extension, t('wz_chat.extensionAbbreviation', { number: extension }))}
    </div>
    ${email && fact('wz_chat.emailAddress', reachable('info-email-address', email, config?.activateEmailClick && write))}
    ${phone && fact('wz_chat.workNumber', number('info-work-number', phone))}
    ${mobile && fact('wz_chat.mobileNumber', number('info-mobile-number', mobile))}`;
}

const fact = (captionKey: string, value: unknown) =>
  html`<div class="info-fact">
    <h3 class="info-caption">${t(captionKey)}</h3>
    ${value}
  </div>`;

/** Shows a text, as a link if the host does something with a press. */
function reachable(marker: string, text: string, press?: false | (() => void)) {
  // When the host has not switched the action on, press is false or undefined, and the text stays
  // plain instead of becoming a button without effect.
  if (!press) return html`<p data-e2e=${marker} title=${text}>${text}</p>`;
  return html`<button type="button" class="info-link" data-e2e=${marker} title=${text} @click=${press}>
    ${text}
  </button>`;
}
