import { expect, test, vi } from 'vitest';
import { replaceSettings } from '../core/settings/tree.ts';
import { TimedOut } from '../core/utils/waiting.ts';
import { askAgain } from './ask-again.ts';
import { ParseError } from './errors.ts';
import { accountNow } from './settings/account.ts';

const logInAs = (value: string) =>
  replaceSettings({ accounts: { name_of_account: { zam: { user_name: { value } } } } });

test('a question that failed before a login doesn’t block the same question after it', async () => {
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

test.each([
  ['a hotel’s page in place of the answer', '\n<html>Sign in to the hotel</html>', 1],
  ['an answer that the server has written wrongly', '{"result":', 0],
])('%s: "%s" is asked past %i times', async (_, text, times) => {
  vi.useFakeTimers();
  const question = vi.fn();
  askAgain(question, new ParseError(text));
  await vi.advanceTimersByTimeAsync(60_000);
  vi.useRealTimers();
  expect(question).toHaveBeenCalledTimes(times);
});
