import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { PROTOCOLCHECK } from './protocol-check.ts';

const outcomes: string[] = [];
const open = () =>
  PROTOCOLCHECK.protocolCheck(
    'pellicapp://share?id=1',
    () => outcomes.push('nobody'),
    () => outcomes.push('taken'),
  );
const browser = (userAgent: string) =>
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(`Mozilla/5.0 (${userAgent}`);

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  outcomes.length = 0;
});

test.each([
  ['Windows NT 10.0) Chrome/120 Safari/537.36', 'another app in front', ['taken']],
  ['Windows NT 10.0) Chrome/120 Safari/537.36', 'nothing happens', ['nobody']],
  ['Macintosh) Chrome/120 Safari/537.36', 'nothing happens', []],
  ['Macintosh) Version/17.0 Safari/605.1.15', 'another app in front', []],
])('%s: %s', (userAgent, what, expected) => {
  browser(userAgent);
  open();
  expect(document.querySelectorAll('iframe#hiddenIframe')).toHaveLength(1);
  vi.advanceTimersByTime(4900);
  if (what === 'another app in front') window.dispatchEvent(new Event('blur'));
  vi.advanceTimersByTime(5000);
  window.dispatchEvent(new Event('blur'));
  expect(outcomes).toEqual(expected);
});
