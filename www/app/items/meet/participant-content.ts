import { ContactRelatedContent } from '../person/contact-related-content.ts';
import type { ItemImage, Person } from '../records.ts';

/** Somebody who is in a meet, or may be invited to one. */
export interface MeetParticipant {
  unique_id?: string;
  /** By which the collaboration service knows them. */
  id?: string;
  name?: string;
  img?: string | undefined;
  /** The directory's record, for those whom the user has added from there. */
  contact?: Person;
  /** The user's own record, where members can be left out. */
  me?: { id?: string };
  /** Known by a typed address only. */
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
  /** What the user has added, they can take out again. */
  override requiresDeleteButton(): boolean {
    return Boolean(this.item.contact || this.item.adHoc);
  }
  override requiresSpeakerBadge(): boolean {
    return Boolean(this.item.activespeaker);
  }
}
