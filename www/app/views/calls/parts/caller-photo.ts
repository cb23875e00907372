import { CONTACTS } from '../../../store/contacts/index.ts';
import type { ContactLite } from '../../../store/contacts/types.ts';

/** Shows the photo of whoever is at the other end. One that comes when somebody else is there is dropped. */
export class CallerPhoto {
  private readonly show: (photo: string | null) => void;
  private contact: ContactLite | null | undefined;

  constructor(show: (photo: string | null) => void) {
    this.show = show;
  }

  follow(contact: ContactLite | null | undefined): void {
    if (contact === this.contact) return;
    this.contact = contact;
    this.show(null);
    if (!contact?.pictureUrl && !contact?.devicePictureUrl) return;
    void CONTACTS.getImage(contact).then((photo) => contact === this.contact && this.show(photo));
  }

  forget(): void {
    this.contact = undefined;
  }
}
