import { expect, onTestFinished, test, vi } from 'vitest';
import { ids, message } from '../records/message.fixture.ts';
import { services } from '../services/index.ts';
import { Feed } from './feed.ts';

test.each([
  ['a short cut', new TypeError('Failed to fetch'), 'listed'],
  ['too many requests', { statusCode: 429 }, 'listed'],
  ['a minute’s outage', { statusCode: 503 }, 'listed'],
  ['a network’s own page', { statusCode: 511 }, 'listed'],
  ['a refusal', { statusCode: 403 }, 'failed'],
  ['an error of the service’s own', { statusCode: 500 }, 'failed'],
])(
  'after %s at each step the list comes, also with what a lost connection missed, or says why not',
  async (_, failure, expected) => {
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    for (const method of ['info', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
    const { hub, session } = services;
    vi.spyOn(session, 'whenSignedIn').mockResolvedValue();
    const afterFailures = (answer: object) => {
      const request = vi.fn().mockResolvedValue(answer);
      for (let failures = 0; failures < 5; failures++) request.mockRejectedValueOnce(failure);
      return request;
    };
    const suggestion = (id: string, time: number) =>
      message(id, time, { conversationId: 'suggestions', body: '{}' });
    const page = { _embedded: { items: [suggestion('a', 1)] } };
    const requests = {
      getTag: afterFailures({ value: 'suggestions' }),
      getParticipant: afterFailures({}),
      getMessages: afterFailures(page),
    };
    Object.assign(hub, { chat: requests });

    const feed = new Feed('parent', { changed() {}, arrives() {} });
    void feed.start();
    await vi.advanceTimersByTimeAsync(200_000);
    const error = expected === 'failed' ? 'ai_suggestions.errors.failed_to_load' : '';
    expect([feed.state, feed.error]).toEqual([expected, error]);

    page._embedded.items.unshift(suggestion('missed', 2));
    hub.socket$.next('connected');
    await vi.advanceTimersByTimeAsync(15_000);
    expect(ids(feed.entries)).toBe(expected === 'listed' ? 'a missed' : '');
    feed.end();
  },
);

test('what was missed is asked for by one at a time, and hides no failure to send', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  for (const method of ['info', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  const { hub, session } = services;
  vi.spyOn(session, 'whenSignedIn').mockResolvedValue();
  const outage = { statusCode: 503 };
  const getMessages = vi
    .fn()
    .mockResolvedValueOnce({ _embedded: { items: [] } })
    .mockRejectedValue(outage);
  const getTag = async () => ({ value: 'suggestions' });
  const createMessage = vi.fn().mockRejectedValue(outage);
  // The service never says whether the user is in.
  const getParticipant = vi.fn().mockRejectedValue(outage);
  Object.assign(hub, { chat: { getTag, getParticipant, getMessages, createMessage } });
  const feed = new Feed('parent', { changed() {}, arrives() {} });
  void feed.start();
  await vi.advanceTimersByTimeAsync(15_000);
  expect(feed.state).toBe('listed');

  await feed.send({ body: 'An article' });
  hub.messageSubscriptionReady$.next(true);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(feed.error).toBe('ai_suggestions.errors.failed_to_send');
  for (let losses = 0; losses < 5; losses++) hub.socket$.next('connected');
  await vi.advanceTimersByTimeAsync(15_000);
  getMessages.mockClear();
  await vi.advanceTimersByTimeAsync(66_000);
  // Three rounds of four.
  expect(getMessages).toHaveBeenCalledTimes(12);
  feed.end();
});

test.each([
  ['has arrived', true, ''],
  ['is lost', false, 'ai_suggestions.errors.failed_to_send'],
])('where no answer comes to a text that %s', async (_, hasArrived, expected) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  for (const method of ['info', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  const { hub } = services;
  const createMessage = async ({ conversationId, body }: { conversationId: string; body: object }) => {
    const echo = () => hub.echoWindow.change(message('sent', 1, { conversationId, ...body }));
    if (hasArrived) setTimeout(echo, 1000);
    throw Object.assign(new Error('No answer'), { statusCode: 504 });
  };
  Object.assign(hub, { chat: { createMessage } });
  const feed = new Feed('parent', { changed() {}, arrives() {} });
  const sending = feed.send({ body: 'An article' });
  await vi.advanceTimersByTimeAsync(3000);
  await sending;
  expect(feed.error).toBe(expected);
  feed.end();
});
