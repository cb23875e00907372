import { CONTACTS } from '../../store/contacts/index.ts';
import type { ContactLite } from '../../store/contacts/types.ts';
import type { ItemImage } from '../records.ts';
import type { ContactRelatedContent } from './contact-related-content.ts';

/**
 * The photo of the content's person, or an icon if there is none. The photo that was shown last is returned without
 * loading; while another one loads, `interim` gets placeholders.
 */
export async function pictureOf(
  self: ContactRelatedContent,
  newAddress?: string | null,
  refresh = false,
  interim?: ((picture: string) => void) | null,
): Promise<ItemImage> {
  const contact = refresh ? self.refreshContact() : self.person;
  if (!contact) return 'person';
  const address = newAddress || contact.pictureUrl || contact.devicePictureUrl || '';
  if (!refresh && !newAddress && address && address === self.currentImageUrl) return shown(self);
  if (!contact.pictureUrl && !contact.devicePictureUrl) return null;
  if (newAddress) contact.checkedImageUpdate = false;

  const request = new AbortController();
  self.imageRequest = request;
  const { signal } = request;
  const onDevice = () => interim?.('mobile');
  const dataUrl = await CONTACTS.getImageRequest(contact as ContactLite, onDevice, {
    signal,
    onProgress: interim ?? undefined,
  }).catch(() => '');
  if (self.imageRequest === request) self.imageRequest = null;
  // The content may have got another person while the photo was loading.
  if (!dataUrl.startsWith('data:image') || self.person?.id !== contact.id) return null;
  Object.assign(self, { dataUrl, currentImageUrl: address });
  return shown(self);
}

function shown({ dataUrl, currentImageUrl }: ContactRelatedContent): ItemImage {
  return { dataUrl, nextImageUrl: currentImageUrl };
}
