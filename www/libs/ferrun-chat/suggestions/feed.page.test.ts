import { expect, onTestFinished, test, vi } from 'vitest';
import { ids, message } from '../records/message.fixture.ts';
import { services } from '../services/index.ts';
import { Feed } from './feed.ts';

test.each([
  ['a short cut', new TypeError('Failed to fetch'), 'listed'],
  ['too many requests', { statusCode: 429 }, 'listed'],
  ['a minute’s outage', { statusCode: 503 }, 'listed'],
  ['a refusal', { statusCode: 403 }, 'failed'],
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
