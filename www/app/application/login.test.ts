import { expect, test, vi } from 'vitest';
import { startClient } from '../server/http/client.fixture.ts';

// Loaded before the time of a test runs.
import './login.ts';

test('after a failed login, the next one repeats the requests that were sent ahead', async () => {
  const { SERVICES, sent } = await startClient();
  const { login } = await import('./login.ts');
  const { answerTo } = await import('../server/ahead.ts');
  const isAsked = (name: string) => sent.some((request) => request.name === name);
  const failure = login('uc.test', 'ann', 'pw1').catch((error: unknown) => error);
  await vi.waitFor(() => expect(isAsked('getAccountInfo') && isAsked('getFeaturesV2')).toBe(true));
  for (const request of sent.splice(0)) request.answer(500);
  expect(await failure).toBeInstanceOf(Error);

  void answerTo(SERVICES.getFeaturesV2);
  await vi.waitFor(() => expect(isAsked('getFeaturesV2')).toBe(true));
});
