import { expect, onTestFinished, test, vi } from 'vitest';
import { contentTypes } from '../../records/content-types.ts';
import { Services } from '../../services/index.ts';
import type { View } from '../state.ts';
import { sendMessage } from './send.ts';

test('with the network back, a message waits for the sign-in, unless that has failed', async () => {
  vi.useFakeTimers({ toFake: ['setInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  const services = new Services();
  services.session.userId = 'ann';
  const send = vi.spyOn(services.outbox, 'send').mockResolvedValue();
  const view = { services, id: 'shown', isOffline: false, indexDbEnabled: true } as View;
  const write = () => sendMessage(view, { body: 'Hello', contentType: contentTypes.TEXT }, 'other');

  await write();
  services.session.ready$.fail('No token');
  await write();
  expect(send.mock.calls.map(([, how]) => how)).toEqual([{ isPending: true }, { isPending: false }]);
});
