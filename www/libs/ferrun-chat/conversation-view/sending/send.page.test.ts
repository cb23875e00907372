import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { contentTypes } from '../../records/content-types.ts';
import { Services } from '../../services/index.ts';
import type { ChatDbUser } from '../../services/cache/schema.ts';
import '../../services/texts.fixture.ts';
import { ChatView } from '../chat-view.ts';
import type { View } from '../state.ts';
import { sendMessage } from './send.ts';

test('on a device that knows its user, a message waits for the sign-in where a reload finds it, unless that has failed', async () => {
  vi.useFakeTimers({ toFake: ['setInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  const services = new Services();
  const ann = { accountId: 'a1', principalId: 'ann' } as ChatDbUser;
  vi.spyOn(services.cache, 'getLoggedInUser').mockResolvedValue(ann);
  const send = vi.spyOn(services.outbox, 'send').mockResolvedValue();
  const view = { services, id: 'shown', isOffline: false, indexDbEnabled: true } as View;
  const write = () => sendMessage(view, { body: 'Hello', contentType: contentTypes.TEXT }, 'other');

  await write();
  services.session.ready$.fail('No token');
  await write();
  expect(send.mock.calls.map(([, how]) => how)).toEqual([{ isPending: true }, { isPending: false }]);
});

test.each([
  ['the sign-in failed', ({ session }: Services) => session.ready$.fail('No token')],
  ['the page ended', () => window.dispatchEvent(new Event('pagehide'))],
])('all that was written before %s is back in the composer, and files are waited for', async (_, end) => {
  vi.spyOn(console, 'info').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const services = new Services();
  const host = document.body.appendChild(document.createElement('div'));
  const view = new ChatView(host, () => {}, services);
  onTestFinished(() => (view.destroyed(), host.remove()));
  view.started();
  Object.assign(view, { id: 'c', loading: false });
  const { composer } = view;
  for (const text of ['One', 'Two', 'Three']) {
    composer.append(text);
    if (text === 'Two') composer.files.add([new File(['2'], 'two.txt')]);
    if (text !== 'Three') await composer.sendButtonClicked();
  }
  end(services);
  await vi.waitFor(() => expect(composer.text).toBe('Three\nOne\nTwo'));
  // Who is writing meanwhile goes on.
  await userEvent.keyboard(', four');
  expect(composer.text).toBe('Three, four\nOne\nTwo');
  expect(view.holdsFiles()).toBe(true);
});
