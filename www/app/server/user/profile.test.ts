import { afterEach, beforeEach, expect, test } from 'vitest';
import { en } from '../../../lang/en.ts';
import { USER } from './index.ts';
import { SERVICES } from '../services/index.ts';
import { Messenger, type Message } from '../../core/bus.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { userProfileChangeRestartClient } from './profile.ts';

let happened: string[];
const listener = { onMessage: ({ name }: Message) => void happened.push(name) };

beforeEach(() => {
  Object.assign(Locale, en);
  happened = [];
  Messenger.addAppMessageListener(listener);
  USER.account = { userProfileId: 7 };
  Object.assign(kivo, { app: { restart: () => happened.push('restart') } });
});
afterEach(() => {
  Messenger.removeAppMessageListener(listener);
  USER.account = {};
});

test.each([
  { server: 'another profile', answer: async () => ({ result: { userProfileId: 8 } }), events: ['restart'] },
  {
    server: 'the same profile',
    answer: async () => ({ result: { userProfileId: 7 } }),
    events: ['admin settings', 'refreshMoreMenu'],
  },
  { server: 'an error', answer: () => Promise.reject(new Error('no network')), events: [] },
])('a server that answers with $server', async ({ answer, events }) => {
  const getAdminSettings = async () => void happened.push('admin settings');
  Object.assign(SERVICES, { getAccountInfo: answer, getAdminSettings });
  await userProfileChangeRestartClient();
  await expect.poll(() => happened).toEqual(events);
});
