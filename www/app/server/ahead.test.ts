import { expect, test } from 'vitest';
import { answerTo, askAhead, forgetAnswers } from './ahead.ts';

test('what was asked ahead is answered once, and not after news from the server', async () => {
  let count = 0;
  const version = async () => ++count;
  const failing = () => Promise.reject(new Error('down'));
  askAhead([version, failing]);
  expect(count).toBe(1);
  expect([await answerTo(version), await answerTo(version)]).toEqual([1, 2]);
  await expect(answerTo(failing)).rejects.toThrow('down');

  askAhead([version]);
  forgetAnswers();
  expect(await answerTo(version)).toBe(4);
});
