import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { message } from '../../records/message.fixture.ts';
import { services } from '../../services/index.ts';
import type { ChatItem } from '../chat-item.ts';
import { ReactionMap } from '../reactions.ts';
import { deleteMessage } from './delete.ts';
import { Reacting } from './react.ts';

const failures = { 'a lost answer': { statusCode: 504 }, 'a cut': new TypeError('Failed to fetch') };
const gone = { statusCode: 404 };
const like = { reactionId: 'r', reaction: '👍', createdBy: 'ann' };

beforeEach(() => {
  vi.useFakeTimers();
  for (const method of ['info', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  services.session.userId = 'ann';
});
afterEach(() => void vi.useRealTimers());

test.each([
  ['a lost answer', failures['a lost answer'], true, 0],
  ['a lost answer and without news of it', failures['a lost answer'], false, 0],
  ['a cut', failures['a cut'], true, 0],
  ['nothing but refusals', gone, false, 1],
])(
  'after %s, a message that is gone is a failure only where no answer was lost',
  async (_, failure, isAnnounced, reports) => {
    const deleted = vi.spyOn(services.hub, 'sendMessagesDeleted').mockReturnValue();
    const request = vi.fn().mockRejectedValue(gone).mockRejectedValueOnce(failure);
    Object.assign(services.hub, { chat: { deleteMessage: request } });
    const report = vi.fn();
    void deleteMessage(message('a'), report);
    await vi.advanceTimersByTimeAsync(1000);
    if (isAnnounced) services.hub.echoWindow.delete('a');
    await vi.advanceTimersByTimeAsync(60_000);
    expect(report).toHaveBeenCalledTimes(reports);
    deleted.mockRestore();
  },
);

test('a text that is deleted while its request is out is deleted at the service too', async () => {
  vi.useRealTimers();
  const { outbox, hub } = services;
  const text = outbox.draft('c', { body: 'Oops', contentType: 'text/plain' });
  const stored = message('stored', 0, { createdBy: 'ann', tag: text.tag });
  let answer = (_stored: object) => {};
  const createMessage = vi.fn(() => new Promise<object>((resolve) => (answer = resolve)));
  const request = vi.fn(async () => {});
  Object.assign(hub, { chat: { createMessage, deleteMessage: request } });
  void outbox.send(text);
  await vi.waitFor(() => expect(createMessage).toHaveBeenCalled());
  void deleteMessage(text, vi.fn());
  answer(stored);
  await vi.waitFor(() => expect(request).toHaveBeenCalledWith({ conversationId: 'c', messageId: 'stored' }));
});

test.each([
  ['add', 'a lost answer', failures['a lost answer'], true],
  ['add', 'an answer that a proxy has lost', { statusCode: 502 }, true],
  ['add', 'a refusal', { statusCode: 403 }, false],
  ['remove', 'a lost answer', failures['a lost answer'], true],
  ['remove', 'a repetition by the browser', gone, true],
  ['remove', 'a refusal', { statusCode: 403 }, false],
])('%s a reaction with %s: what is announced all the same is no failure', async (act, _, failure, isDone) => {
  const reactions = new ReactionMap();
  const report = vi.fn();
  const owner = { item: message('a'), view: { reactions }, detectChanges() {}, report };
  const request = vi.fn().mockRejectedValue(failure);
  Object.assign(services.hub, { chat: { createReaction: request, deleteReaction: request } });
  if (act === 'remove') reactions.add('a', like);
  void new Reacting(owner as unknown as ChatItem).setReaction('👍');
  await vi.advanceTimersByTimeAsync(1000);
  if (isDone && act === 'add') reactions.add('a', like);
  if (isDone && act === 'remove') reactions.remove('r');
  await vi.advanceTimersByTimeAsync(1000);
  expect(report).toHaveBeenCalledTimes(isDone ? 0 : 1);
});
