import { ContactRelatedContent } from '../person/contact-related-content.ts';
import type { ItemImage, Person } from '../records.ts';

/** Somebody who is in a meet, or may be invited to one. */
export interface MeetParticipant {
  unique_id?: string;
  /** The id of the collaboration service. */
  id?: string;
  name?: string;
  img?: string | undefined;
  /** The directory's record, for those whom the user has added from there. */
  contact?: Person;
  /** The user's own record, where members can be left out. */
  me?: { id?: string };
  /** Whether only a typed address is known of them. */
  adHoc?: boolean;
  activespeaker?: boolean;
}

export class MeetParticipantContent extends ContactRelatedContent {
  declare item: MeetParticipant;

  constructor(record: MeetParticipant) {
    super();
    if (record.contact) this.initialise(record);
    this.item = record;
  }

  getParticipantName(): string {
    return (this.item.contact ? this.getFirstLinePrimaryContent() : this.item.name) ?? '';
  }
  override getParticipantImage(): Promise<ItemImage> {
    return this.item.contact ? this.getImageUrl() : Promise.resolve(this.item.img ?? null);
  }
  override getContent(): MeetParticipant {
    return this.item;
  }
  override requiresCheckBox(): boolean {
    const { contact, adHoc, me, id } = this.item;
    return !contact && !adHoc && me !== undefined && id !== me.id;
  }
  /** The user can remove only those whom they have added. */
  override requiresDeleteButton(): boolean {
    return Boolean(this.item.contact || this.item.adHoc);
  }
  override requiresSpeakerBadge(): boolean {
    return Boolean(this.item.activespeaker);
  }
}
