import { stdHeader } from '../header/std-header.ts';
import { html } from 'lit/html.js';
import { draw } from '../../core/draw.ts';
import { createDiv } from '../../core/dom/elements.ts';
import { handleEvent } from '../../core/dom/events.ts';
import { nullFunc, reportException } from '../../core/namespace.ts';
import { Locale } from '../../core/locale.ts';
import type { JSView } from '../../core/view/view.ts';
import { showInitials, showPicture } from '../../items/containers/picture.ts';
import { ContactContent } from '../../items/person/contact-content.ts';
import { presenceTexts } from '../../items/person/presence.ts';
import type { Person, PresenceEvent } from '../../items/records.ts';
import { getEmails, getPhonesWithLabel } from '../../store/contacts/helper.ts';
import { PRESENCE } from '../../presence/index.ts';
import { imageBlock } from '../../items/person/image-block.ts';

/** Who somebody is, how free they are, and where they can be reached. */
export function viewcontactedit(view: JSView, { contact = null }: { contact?: Person | null }): void {
  const person = new ContactContent(contact);
  const { container } = stdHeader(view, { title: person.getFirstLinePrimaryContent() });
  const card = createDiv(container, 'person-card selectable-text vorlpresence');
  const picture = new imageBlock(card, { requiresStatusBlock: true });
  showInitials(picture, person);
  showPicture(picture, person).catch(reportException);
  const state = createDiv(card);
  if (contact) draw(createDiv(card), addresses(contact));

  const showPresence = () => {
    const presence = person.getPresence();
    const { status, message, calendar } = presenceTexts(contact, presence);
    const more = [message, calendar].filter(Boolean).join(' - ');
    draw(
      state,
      html`<p class="person-card-state">${status}</p>
        <p>${more}</p>`,
    );
    picture.enablePresence(Boolean(presence));
    if (presence) picture.setPresStatus(presence.notification);
  };
  showPresence();
  handleEvent(card, 'vorlpresence', (event) => {
    if (person.presenceRelatesToElement(event as PresenceEvent)) showPresence();
  });
  if (contact?.login) PRESENCE.replacePresence('contactCard', [contact], card).catch(nullFunc);
}

function addresses(contact: Person): unknown {
  const phones = getPhonesWithLabel(contact, true);
  const emails = getEmails(contact).map((number) => ({ label: Locale.S.DefaultEmailField, number }));
  const row = ({ label, number }: (typeof phones)[number]) =>
    html`<dt>${label}</dt>
      <dd>${number}</dd>`;
  return html`<dl>${[...phones, ...emails].map(row)}</dl>`;
}
