import { expect, onTestFinished, test, vi } from 'vitest';
import { Services } from './index.ts';

test('a last-read date that is lost is told again, or the newer one; a refused one isn’t', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  for (const method of ['info', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  const { conversations, hub, session } = new Services();
  vi.spyOn(session, 'whenSignedIn').mockResolvedValue();
  const told: string[] = [];
  const failures = [{ statusCode: 504 }, new TypeError('Failed to fetch'), undefined, { statusCode: 403 }];
  const updateParticipant = async ({ body }: { body: { lastReadMessageDate: string } }) => {
    told.push(body.lastReadMessageDate);
    const failure = failures.shift();
    if (failure) throw failure;
  };
  Object.assign(hub, { chat: { updateParticipant } });

  void conversations.updateLastRead('c', 'one');
  await vi.advanceTimersByTimeAsync(15_000);
  void conversations.updateLastRead('c', 'two');
  await vi.advanceTimersByTimeAsync(60_000);
  void conversations.updateLastRead('c', 'three');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(told).toEqual(['one', 'one', 'two', 'three']);
});
