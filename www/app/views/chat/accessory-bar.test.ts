import { expect, test } from 'vitest';
import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';
import { hideAccessoryBar } from './accessory-bar.ts';

test('on iOS the bar stays away until the last conversation has gone', () => {
  let isHidden = false;
  Object.assign(build, { ios: true });
  Object.assign(kivo, { hideKeyboardAccessoryBar: (hides: boolean) => (isHidden = hides) });
  const [leaving, next] = [new AbortController(), new AbortController()];
  hideAccessoryBar(leaving.signal);
  hideAccessoryBar(next.signal);
  leaving.abort();
  expect(isHidden).toBe(true);
  next.abort();
  expect(isHidden).toBe(false);
});
