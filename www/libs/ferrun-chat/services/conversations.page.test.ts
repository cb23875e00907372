import { expect, onTestFinished, test, vi } from 'vitest';
import { Services } from './index.ts';

test('a last-read date without an answer is retried, but not after an outage; a refused one isn’t', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  for (const method of ['info', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  const { conversations, hub, session } = new Services();
  vi.spyOn(session, 'whenSignedIn').mockResolvedValue();
  const told: string[] = [];
  let failures: unknown[] = [];
  const updateParticipant = async ({ body }: { body: { lastReadMessageDate: string } }) => {
    told.push(body.lastReadMessageDate);
    const failure = failures.shift();
    if (failure) throw failure;
  };
  Object.assign(hub, { chat: { updateParticipant } });
  const tell = async (date: string, fails: unknown[]) => {
    failures = fails;
    void conversations.updateLastRead('c', date);
    await vi.advanceTimersByTimeAsync(60_000);
    return told.splice(0).join(' ');
  };

  const cut = new TypeError('Failed to fetch');
  expect(await tell('lost', [{ statusCode: 504 }, cut])).toBe('lost lost lost');
  expect(await tell('refused', [{ statusCode: 403 }])).toBe('refused');
  expect(await tell('outage', Array(99).fill(cut))).toBe('outage outage outage outage');
  expect(await tell('next', [])).toBe('next');
});
