import { CHANNEL_OWNER } from '../../meet/channels/constants.ts';
import { ContactRelatedContent } from '../person/contact-related-content.ts';
import type { ItemImage, Person } from '../records.ts';

/** Somebody who is in a channel, or is about to be invited to it. */
export interface Participant {
  unique_id: string;
  name: string;
  status?: string | undefined;
  /** The role. */
  type?: string | undefined;
  /** The address of the picture that the service has. */
  img?: string | undefined;
  /** The directory's record. */
  contact?: Person | null;
}

export class StreamParticipantContent extends ContactRelatedContent {
  declare item: Participant;

  constructor(record: Participant) {
    super();
    this.initialise(record);
  }

  getParticipantName(): string {
    return this.item.name;
  }
  override getParticipantImage(): Promise<ItemImage> {
    return this.person ? this.getImageUrl() : Promise.resolve(this.item.img ?? null);
  }
  override getStatus(): string {
    return this.item.status ?? '';
  }
  override getType(): string {
    return this.item.type ?? '';
  }

  /** Nobody can remove the owner. In a channel that exists already, only the owner can remove anybody. */
  override requiresDeleteButton(editMode?: boolean, membership?: { type?: string }): boolean {
    return this.item.type !== CHANNEL_OWNER && (!editMode || membership?.type === CHANNEL_OWNER);
  }
}
