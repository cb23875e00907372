import { ownId } from '../../../cloud/state.ts';
import { Locale } from '../../../core/locale.ts';
import { CONTACTS } from '../../../store/contacts/index.ts';
import { rowCross } from '../../../widgets/row-button.ts';
import { LineContainer } from '../../containers/line/line-container.ts';
import { ContactRelatedContent } from '../../person/contact-related-content.ts';
import type { Person } from '../../records.ts';

/** Somebody in a stream that is being made or edited. */
export interface StreamMember {
  /** Missing for a colleague whose record has no id of the platform. */
  userId: string | undefined;
  contact: Person | null;
  /** Empty for somebody whom nobody knows. */
  name: string;
}

export class FerrunStreamParticipantContent extends ContactRelatedContent {
  declare item: StreamMember;

  constructor(member: StreamMember) {
    super();
    this.initialise(member);
  }

  getParticipantName(): string {
    return this.getFirstLinePrimaryContent();
  }
  override contactNameFallback(): string {
    return this.item.name || Locale.S.UnknownContact;
  }
  override getInitials(): string {
    return CONTACTS.getContactInitials(this.person, this.item.name);
  }
  override getFirstLineSecondaryContent(): string {
    return '';
  }
  override requiresStatusBlock(): boolean {
    return false;
  }
  /** The user has no such button: leaving the stream is done elsewhere. */
  override requiresDeleteButton(): boolean {
    return this.item.userId !== ownId();
  }
}

/** A member's row: picture, name, and a cross that removes them. */
export class FerrunStreamParticipantContainer extends LineContainer<FerrunStreamParticipantContent> {
  private readonly deleteContact: () => void;

  constructor(member: StreamMember, deleteContactCallback: (member: StreamMember) => void) {
    super(new FerrunStreamParticipantContent(member), { standsIn: 'select' });
    this.deleteContact = () => deleteContactCallback(member);
  }

  override createUI(element: HTMLElement): void {
    super.createUI(element);
    if (!this.contentObject.requiresDeleteButton()) return;
    this.place('buttons').append(rowCross(this.contentObject.getParticipantName(), this.deleteContact));
  }
}
