import { html } from 'lit/html.js';
import { createDiv } from '../../core/elements.ts';
import { handleEvent } from '../../core/events.ts';
import { draw } from '../../core/draw.ts';
import { nullFunc } from '../../core/namespace.ts';
import { stdHeader } from '../../core/text/view-shortcuts.ts';
import type { JSView } from '../../core/view.ts';
import { showInitials, showPicture } from '../../items/containers/picture.ts';
import { ContactContent } from '../../items/person/ContactContent.ts';
import { presenceTexts } from '../../items/person/presence.ts';
import type { Person } from '../../items/records.ts';
import { getEmails, getPhonesWithLabel } from '../../store/contactHelper.ts';
import { PRESENCE } from '../presence/index.ts';
import { imageBlock } from '../widgets/image-block.ts';

interface CardInit {
  contact?: Person | null;
}

/** Who somebody is, how free they are, and where they can be reached. */
export function viewcontactedit(view: JSView, { contact = null }: CardInit): void {
  const person = new ContactContent(contact);
  const { container } = stdHeader(view, { title: person.getFirstLinePrimaryContent() });
  const card = createDiv(container, 'person-card selectable-text vorlpresence');
  const picture = new imageBlock(card, { requiresStatusBlock: true });
  showInitials(picture, person);
  void showPicture(picture, person);

  const texts = createDiv(card);
  const show = () => {
    const presence = person.getPresence();
    picture.enablePresence(Boolean(presence));
    if (presence) picture.setPresStatus(presence.notification);
    const { status, message, calendar } = presenceTexts(contact, presence);
    const reach = [
      ...(contact ? getPhonesWithLabel(contact, true) : []),
      ...(contact ? getEmails(contact).map((number) => ({ label: '', number })) : []),
    ];
    draw(
      texts,
      html`<p class="person-card-state">${status}</p>
        <p>${[message, calendar].filter(Boolean).join(' - ')}</p>
        <dl>
          ${reach.map(
            ({ label, number }) =>
              html`<dt>${label}</dt>
                <dd>${number}</dd>`,
          )}
        </dl>`,
    );
  };
  handleEvent(card, 'vorlpresence', (event) => {
    if (person.presenceRelatesToElement(event as Parameters<typeof person.presenceRelatesToElement>[0]))
      show();
  });
  show();
  if (!contact?._isPersonal && contact)
    PRESENCE.replacePresence('contactCard', [contact], card).catch(nullFunc);
}
