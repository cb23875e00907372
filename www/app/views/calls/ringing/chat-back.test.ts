import { beforeEach, expect, test } from 'vitest';
import { Ferrun } from '../../../cloud/index.ts';
import { kivo } from '../../../core/kivo.ts';
import { STATUS } from '../../../presence/status/index.ts';
import { held, user } from '../../../server/user/state.ts';
import type { ContactLite } from '../../../store/contacts/types.ts';
import { canChatBack } from './chat-back.ts';
import type { Caller } from './caller.ts';

const bob = { id: 'bob', login: 'bob' } as ContactLite;

beforeEach(() => {
  Object.assign(kivo, { app: { networkState: 2 } });
  STATUS.fetchCurrentStatus = async () => ({ availabilities: { availability: ['AvailableIM'] } }) as never;
});

test.each([
  ['everything', ['Chat'], true],
  ['no chat', ['DeskPhone'], false],
  ['only the basics', ['DefaultFeatureProfile', 'DeskPhone'], false],
])('a call can be declined with a chat by who has %s', async (_what, features, isOffered) => {
  held.rights = user.features = Object.fromEntries(features.map((name) => [name, true]));
  Ferrun.getIsEnabled = () => true;
  expect(await canChatBack({ contact: bob, presenceContact: bob } as Caller)).toBe(isOffered);
});
