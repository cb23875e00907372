import { afterEach, expect, test, vi } from 'vitest';
import { en } from '../../lang/en.ts';
import { build } from '../core/build.ts';
import { Locale } from '../core/locale.ts';
import { openOutside } from './open-outside.ts';

afterEach(() => void vi.useRealTimers());

test('a meeting’s page whose server is silent is asked for again until it comes', () => {
  vi.useFakeTimers();
  Object.assign(Locale, en);
  build.browser = true;
  const address = 'https://meet.test/1';
  const asked: string[] = [];
  let isThere = false;
  const location = {
    get href() {
      if (isThere) throw new DOMException('Another origin', 'SecurityError');
      return 'about:blank';
    },
    replace: (to: string) => asked.push(to),
  };
  const document = { title: '', body: { textContent: '' } };
  Object.assign(globalThis, { open: () => ({ closed: false, location, document }) });

  expect(openOutside(address, 'Review')).toBeUndefined();
  vi.advanceTimersByTime(100_000);
  expect(new Set(asked)).toEqual(new Set([address]));
  isThere = true;
  vi.advanceTimersByTime(100_000);
  expect(vi.getTimerCount()).toBe(0);
});
