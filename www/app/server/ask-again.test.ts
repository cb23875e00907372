import { expect, test, vi } from 'vitest';
import { replaceSettings } from '../core/settings/tree.ts';
import { TimedOut } from '../core/utils/waiting.ts';
import { askAgain } from './ask-again.ts';
import { accountNow } from './settings/account.ts';

const logInAs = (value: string) =>
  replaceSettings({ accounts: { name_of_account: { zam: { user_name: { value } } } } });

test('a question that failed on the way to an account doesn’t keep the same one from being asked there', async () => {
  vi.useFakeTimers();
  const asked: string[] = [];
  const question = () => asked.push(accountNow());
  for (const name of ['ann', 'ann@uc.test']) {
    logInAs(name);
    askAgain(question, new TimedOut(1));
  }
  await vi.advanceTimersByTimeAsync(60_000);
  vi.useRealTimers();
  expect(asked).toEqual([accountNow()]);
});
