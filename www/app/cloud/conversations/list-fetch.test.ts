import { expect, test, vi } from 'vitest';
import { en } from '../../../lang/en.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { cloud } from '../state.ts';
import { getConversationsSinceDowntime, isBehind } from './list-fetch.ts';

const showToast = vi.hoisted(() => vi.fn());
vi.mock('../../widgets/dialogs/ok-dialogs.ts', async (original) => ({ ...(await original()), showToast }));

test('what was missed stays wanted however long the service is away, and the user hears of that once', async () => {
  vi.useFakeTimers();
  Object.assign(Locale, en);
  Object.assign(kivo, { app: { networkState: 1 } });
  const getConversations = vi.fn().mockRejectedValue(503);
  cloud.chatService = { getConversations } as never;
  cloud.authGate.resolve();
  cloud.servicesGate.resolve();
  void getConversationsSinceDowntime(1);
  await vi.advanceTimersByTimeAsync(600_000);
  expect(showToast).toHaveBeenCalledOnce();
  expect(isBehind()).toBe(true);
});
