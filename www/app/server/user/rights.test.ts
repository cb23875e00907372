import { roof } from '../../core/roof.ts';
import { PRESENCE } from '../../presence/index.ts';
import { beforeEach, expect, test } from 'vitest';
import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';
import { known } from '../../presence/known.ts';
import type { PresenceNotification } from '../../presence/record.ts';
import { replaceSettings } from '../../core/settings/tree.ts';
import type { Account } from './account-record.ts';
import { USER } from './index.ts';
import type * as rights from './rights.ts';
import { held } from './state.ts';

Object.assign(roof, { PRESENCE });

type Platform = 'browser' | 'android' | 'win10';
type Predicate = keyof typeof rights;

interface Situation {
  features?: string[];
  account?: Account;
  server?: string;
  on?: Platform;
  /** Values for the fields of `USER`. */
  user?: object;
  settings?: object;
  withoutServer?: boolean;
}

const nobody = { ...USER };
beforeEach(() => be({}));

function be({ features, account, server = '9.6', on = 'browser', user, settings, withoutServer }: Situation) {
  Object.assign(build, { browser: false, android: false, win10: false }, { [on]: true });
  Object.assign(kivo, { app: { launchedWithoutServer: withoutServer ?? false } });
  Object.assign(USER, nobody, user, account && { account });
  held.rights = features && Object.fromEntries(features.map((name) => [name, true]));
  replaceSettings({ currentServerVersion: { value: server }, ...settings });
}

const conference = { features: ['Collaboration'], account: { primaryEmail: 'ann@uc.test' } };
const flexible = { account: { pbxType: 'KOLBREK_TQ_SEVEN', pbxSwVersion: '7.3.1' } } as const;
const listed = { pbxType: 'VORLUND_7710' } as const;
const desk = { destinations: [{ id: 1, type: 'DeskPhone' }] };
const cloud = { accounts: { name_of_account: { zam: { auth_provider: { value: 'Ferrun' } } } } };
const meeting = { ferrunGuid: 'g', vorlundMeetingFlag: true };
const chats = { presence: { notification: { availabilities: { availability: ['AvailableIM'] } } } };
const private_ = { presencePrivacyEnterpriseSettings: 'enabled' } as const;

test.each<[Predicate, boolean, Situation]>([
  ['isBasicUser', false, {}],
  ['isBasicUser', true, { features: ['DefaultFeatureProfile'] }],
  ['isCallLogEnabled', false, {}],
  ['isCallLogEnabled', true, { features: ['DeskPhone'] }],
  ['isChatEnabled', true, { features: ['DefaultFeatureProfile'] }],
  ['isChatEnabled', false, { features: ['DefaultFeatureProfile'], on: 'android' }],
  ['isChatEnabled', true, { features: ['Chat'], on: 'android' }],
  ['isPspEnabled', true, { features: ['SoftPhone'] }],
  ['isPspEnabled', false, { features: ['SoftPhone'], on: 'android' }],
  ['isPspEnabled', true, { features: ['SIPMobile'], on: 'android' }],

  ['isTelephonyOnlyMode', true, { on: 'win10', settings: { to_flag: true }, withoutServer: true }],
  ['isTelephonyOnlyMode', false, { on: 'win10', settings: { to_flag: true } }],
  ['isTelephonyOnlyMode', false, { settings: { to_flag: true }, withoutServer: true }],
  [
    'isChatEnabled',
    false,
    { features: ['Chat'], on: 'win10', settings: { to_flag: true }, withoutServer: true },
  ],
  ['isTelephonyPresenceEnabled', true, { features: ['Presence'] }],
  ['isTelephonyPresenceEnabled', false, { features: ['Presence'], withoutServer: true }],
  ['isAcceptingChats', true, { features: ['Presence'], user: chats }],
  ['isAcceptingChats', false, { features: ['Presence'] }],

  ['isAdhocConfEnabled', true, conference],
  ['isAdhocConfEnabled', false, { ...conference, account: {} }],
  ['isAdhocConfEnabled', false, { ...conference, server: '8.0' }],
  ['isAdhocConfEnabled', false, { ...conference, settings: cloud }],
  ['isAdhocConfEnabled', false, { ...conference, user: { cloudServiceProvider: 'x' } }],
  ['isAdhocConfEnabled', true, { ...conference, user: { cloudServiceProvider: 'x', rirIntegrated: true } }],
  [
    'isAdhocConfEnabled',
    false,
    { ...conference, account: { primaryEmail: 'a', collabUsername: '' }, user: { rirIntegrated: true } },
  ],
  ['isAdhocConfForColocated', true, { features: ['Collaboration'] }],
  ['isAdhocConfForColocated', false, { features: ['Collaboration'], user: { rirIntegrated: true } }],

  ['isGuestUser', false, {}],
  ['isDavavaGuest', true, { account: { addressSubType: 'GUESTADDR' } }],
  ['isDavavaGuest', false, { account: { addressSubType: 'GUESTADDR' }, on: 'android' }],
  ['hasCallFeature', false, {}],
  ['hasCallFeature', true, { account: {} }],
  ['isCallthroughEnabled', false, { account: { pbxAccessNumbers: { pbxAccessNumber: [] } } }],
  ['isCallthroughEnabled', true, { account: { pbxAccessNumbers: { pbxAccessNumber: 55 } } }],

  ['isFlexibleCLIActivated', true, {}],
  ['isFlexibleCLIActivated', false, { account: listed, user: desk }],
  ['isFlexibleCLIActivated', true, { account: listed }],
  ['isFlexibleCLIActivated', true, { account: listed, user: desk, server: '9.2.0.9' }],
  ['isFlexibleCLIActivated', true, { account: listed, user: desk, features: ['DefaultFeatureProfile'] }],
  ['isTqSevenFlexibleCLIActivated', true, flexible],
  ['isTqSevenFlexibleCLIActivated', false, { ...flexible, server: '9.2' }],
  ['isTqSevenFlexibleCLIActivated', false, { account: { ...flexible.account, pbxSwVersion: '7.3.0.9' } }],
  ['isTqSevenFlexibleCLIActivated', false, { account: { ...flexible.account, pbxSwVersion: '' } }],

  ['isPresencePrivacyActivated', true, { account: private_ }],
  ['isPresencePrivacyActivated', false, { account: private_, features: ['DefaultFeatureProfile'] }],
  ['isMeetingAppActivated', true, { account: meeting }],
  ['isMeetingAppActivated', false, { account: meeting, features: ['DefaultFeatureProfile'] }],
  ['canShowMeetingAppHelp', true, { account: meeting, features: ['DefaultFeatureProfile'] }],
  ['isCloudUpdateAllowed', true, { account: { upgradeFromCloud: 'true' }, on: 'win10' }],
  ['isCloudUpdateAllowed', false, { account: { upgradeFromCloud: 'true' } }],
])('%s is %s with %j', (predicate, expected, situation) => {
  be(situation);
  expect((USER[predicate] as () => boolean)()).toBe(expected);
});

test.each([
  [{ login: 'bob' }, 'true', true, true],
  [{ login: 'bob' }, true, false, true],
  [{ login: 'ann' }, 'false', false, false],
  [{ login: 'bob', isExternal: true }, 'true', false, false],
  [{ login: 'bob', _isPersonal: true }, 'true', false, false],
  [null, 'true', false, false],
])('with private presence, %j whose presence says %j', (contact, presencePrivacyValue, asks, shares) => {
  be({
    account: { ...private_, presencePrivacyAccountSettings: 'enabled' },
    user: { contact: { login: 'ann' } },
  });
  const notification = { presencePrivacyValue } as PresenceNotification;
  known.set('bob', { id: 'bob', notification });
  expect([USER.isRequestPresenceVisible(contact), USER.isPresenceContextualActionRequired(contact)]).toEqual([
    asks,
    shares,
  ]);
});
