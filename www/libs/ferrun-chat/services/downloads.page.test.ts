import { expect, test, vi } from 'vitest';
import { getAttachmentAsBlob } from './downloads.ts';
import { services } from './index.ts';

test('the login page of a network is not taken for a file, unless the file is a page', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(services.session, 'whenSignedIn').mockResolvedValue();
  const getAttachmentBinary = async () => ({ type: 'text/html; charset=utf-8', stream: '<form>' });
  services.hub.chat = { getAttachmentBinary } as unknown as typeof services.hub.chat;
  const get = (attachmentId: string) => getAttachmentAsBlob({ conversationId: 'c', attachmentId });
  await expect(get('a1.pdf')).rejects.toThrow('in place of the file');
  expect(await (await get('a1.html')).text()).toBe('<form>');
});
