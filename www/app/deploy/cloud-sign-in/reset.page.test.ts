import '../../../libs/ferrun-sdk.bundle/host.ts';
import { beforeEach, expect, test } from 'vitest';
import type { Ferrun } from '../../../libs/ferrun-sdk.bundle/host.ts';
import {
  getPersistState,
  makePersistState,
  removePersistState,
} from '../../server/settings/sign-in-state.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { replaceSettings } from '../../core/settings/tree.ts';
import { WZAUTHMODEL } from './index.ts';

beforeEach(() => {
  localStorage.clear();
  replaceSettings({});
});

test('the state of a sign-in is stored under obscured keys, and tokens in the settings', () => {
  makePersistState('__wzun_', 'jürgen@shop.com');
  makePersistState('other' as 'upn', 'x');
  expect({ ...localStorage }).toEqual({ [btoa('__wzun_')]: 'asO8cmdlbkBzaG9wLmNvbQ==' });
  expect(getPersistState('__wzun_')).toBe('jürgen@shop.com');
  removePersistState('__wzun_');
  expect(getPersistState('__wzun_')).toBeUndefined();

  SETTINGS.setToken('access_token', 'a');
  expect(getPersistState('access_token')).toBe('a');
  removePersistState('access_token');
  expect(getPersistState('access_token')).toBeUndefined();
});

test('a new sign-in finds nothing of the last one', async () => {
  const { ferrun } = globalThis as unknown as { ferrun: Ferrun };
  const { authentication } = ferrun.Config;
  const token = { access_token: 'a', refresh_token: 'r', token_type: 'Bearer', expires_in: 3600 };
  await authentication.setToken(token);
  SETTINGS.setToken('refresh_token', 'r');
  WZAUTHMODEL.getWZURL('carla@uc.test');
  makePersistState('__wzun_', 'carla@uc.test');

  WZAUTHMODEL.resetForNewLogin();
  await expect.poll(() => authentication.hasToken()).toBe(false);
  expect({ ...localStorage }).toEqual({});
  expect(WZAUTHMODEL.didTokenRefreshFail()).toBe(-1);
});
