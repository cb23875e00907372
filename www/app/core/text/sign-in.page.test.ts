/*
 * Takes sign-in state through the browser's storage: values are written, read back and removed,
 * first singly and then by a full reset. Storage and settings are shared between the tests. Both
 * are therefore emptied before each one.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { SETTINGS } from '../../server/settings/index.ts';
import { replaceSettings } from '../../server/settings/tree.ts';
import { getPersistState, makePersistState, removePersistState } from '../utils/sign-in-state.ts';
import { processAuthCodeFromStorage, resetForNewLogin } from './sign-in.ts';

beforeEach(() => {
  localStorage.clear();
  replaceSettings({});
});

test('what a sign-in needs again is kept out of sight, and only that', () => {
  makePersistState('__wzun_', 'jürgen@shop.com');
  makePersistState('other', 'x');
  expect({ ...localStorage }).toEqual({ [btoa('__wzun_')]: 'asO8cmdlbkBzaG9wLmNvbQ==' });
  expect(getPersistState('__wzun_')).toBe('jürgen@shop.com');
  removePersistState('__wzun_');
  expect(getPersistState('__wzun_')).toBeUndefined();
});

test('a new sign-in finds nothing of the last one', async () => {
  const renewals = vi.fn();
  // This interval really runs, and its id is stored as text, the form from which the reset turns
  // it back into a number. Nothing is awaited before the reset, so no tick can come first.
  const timer = setInterval(renewals, 5);
  localStorage.setItem('recurTime', String(timer));
  localStorage.setItem('authCode', 'code');
  localStorage.setItem('code_verifier', 'verifier');
  makePersistState('state', 'abc');
  makePersistState('authFlow', 'x');
  SETTINGS.set('refresh_token', 'secret');
  expect(getPersistState('refresh_token')).toBe('secret');

  resetForNewLogin();
  expect({ ...localStorage }).toEqual({});
  expect(getPersistState('refresh_token')).toBeUndefined();
  // Leaves time for several ticks of 5 ms, had the interval survived.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(renewals).not.toHaveBeenCalled();
});

test('without a kept code there is nothing to hand on', () => {
  expect(processAuthCodeFromStorage(null)).toBe(false);
});
