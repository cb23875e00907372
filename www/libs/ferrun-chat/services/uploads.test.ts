import { NEVER } from 'rxjs';
import { expect, test, vi } from 'vitest';
import type { Services } from './index.ts';
import { Uploads } from './uploads.ts';

test('the timeout of a small file allows for large ones that are uploaded with it', async () => {
  const limits: number[] = [];
  const updateAttachmentBinary = ({ options }: { options: { timeoutMilliseconds: number } }) => {
    limits.push(options.timeoutMilliseconds);
    return new Promise(() => {});
  };
  const hub = { attachmentsChanged$: NEVER, chat: { updateAttachmentBinary } };
  const services = { hub, session: { whenSignedIn() {} }, outbox: { of: () => [] } } as unknown as Services;
  const uploads = [5_000_000, 1].map((size) => ({
    name: 'photo.png',
    type: 'image/png',
    content: new Blob([new Uint8Array(size)]),
  }));
  void new Uploads(services).send({ conversationId: 'c', uploads, generateSystemMessages: true });
  await vi.waitFor(() => expect(limits).toHaveLength(2));
  expect(Math.min(...limits)).toBeGreaterThan(500_000);
});
