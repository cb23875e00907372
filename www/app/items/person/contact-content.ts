import type { Person } from '../records.ts';
import { ContactRelatedContent } from './contact-related-content.ts';
import { isReachableForChat, presenceTexts } from './presence.ts';

/** Somebody in a list, on a card or on a tile. */
export class ContactContent extends ContactRelatedContent {
  /** Without a contact for the rows of a long list, which get their people later. */
  constructor(contact: Person | null) {
    super();
    this.initialise({ contact });
  }

  getElementType(): string {
    return 'Contact';
  }

  override getSecondLinePrimaryContent(): string {
    return presenceTexts(this.person, this.getPresence()).message;
  }
  override getSecondLineSecondaryContent(): string {
    return presenceTexts(this.person, this.getPresence()).calendar;
  }
  override showPersonalMessage(): boolean {
    return true;
  }
  override hasShortcutFirstLineContent(): boolean {
    return true;
  }

  /** Takes another person, and drops all that belongs to the one before. */
  override setContact(contact: Person | null): void {
    if (contact?.id !== this.person?.id) {
      this.cancelImageRequest();
      this.dataUrl = '';
      this.currentImageUrl = '';
      this.searchShowing = false;
    }
    this.contact = contact;
    this.item = { contact };
  }

  availableForChat(): boolean {
    const { person } = this;
    return Boolean(person && !person._isPersonal && isReachableForChat(person));
  }
}
