import { expect, test, vi } from 'vitest';
import { en } from '../../../../lang/en.ts';
import { build } from '../../../core/build.ts';
import { kivo } from '../../../core/kivo.ts';
import { Locale } from '../../../core/locale.ts';
import { replaceSettings } from '../../../core/settings/tree.ts';
import { METRICS } from '../../../core/view/metrics.ts';
import { USER } from '../../../server/user/index.ts';
import { held } from '../../../server/user/state.ts';
import { PSP } from '../../../softphone/index.ts';
import { CalendarOptions } from './calendar.ts';
import { ContactSources } from './contact-sources.ts';
import { buildMainPage } from './main-page.ts';

vi.mock('../../../core/platform.ts', async (original) => ({
  ...(await original()),
  get IS_DESKTOP_CLIENT() {
    return METRICS.STATIC_LAYOUT;
  },
}));

/** `situation` is a platform, and then any of "basic", "callsOnly", "extended", and a kind of call server. */
function labelsFor(situation: string, path: string[]): string | undefined {
  const words = situation.split(' ');
  const has = (word: string) => words.includes(word);
  Object.assign(Locale, en);
  for (const name of ['browser', 'android', 'ios', 'osx', 'win10'])
    Object.assign(build, { [name]: has(name) });
  Object.defineProperty(METRICS, 'STATIC_LAYOUT', {
    value: !has('android') && !has('ios'),
    configurable: true,
  });
  Object.assign(kivo, { app: { launchedWithoutServer: true } });
  Object.assign(PSP, { supported: () => true });
  Object.assign(held, {
    rights: { SoftPhone: 1, SIPMobile: 1, ...(has('basic') && { DefaultFeatureProfile: 1 }) },
  });
  const pbxType = words.find((word) => word.includes('_')) ?? 'VORLUND_7710';
  Object.assign(USER, { account: { pbxType, voiceMailType: 'Selvane', allowGroupPresenceControl: true } });
  replaceSettings({
    currentServerVersion: { value: '9.7' },
    to_flag: has('callsOnly'),
    audioPathSettingEnabled: true,
  });
  const page = buildMainPage({
    isOffline: false,
    isExtended: has('extended'),
    calendar: new CalendarOptions(() => {}),
    contactSources: new ContactSources(),
  }).find(path);
  return page?.rows.flatMap(({ label }) => label || []).join(', ');
}

const user = 'Account, Availability, Personal Message, Softphone';
const support = 'Send Diagnostics, Delete Diagnostic Logs';

// prettier-ignore
test.each([
  ['browser', [], 'General, Voicemail Settings, Call Settings, Manage Status, Schedules, About'],
  ['osx basic extended', [], 'General, Account Options, Voicemail Settings, About'],
  ['android', [], `${user}, Ring Groups, General, Phone Settings, Manage Status, Locations, Schedules, About`],
  ['ios KOLBREK_Q8820', [], `${user}, Hunt Group, General, Phone Settings, Manage Status, Locations, Schedules, About`],
  ['android basic', [], `${user}, General, Locations, About`],
  ['browser extended KOLBREK_TQ_SEVEN', ['General'], `My Numbers, Self Deployment, Change Password, Name Sorting, Browser Notifications, Time Format, Call Pickup, ${support}, Factory Reset`],
  ['win10', ['General'], `Use Quorrel, Chat Options, My Numbers, Personal Contacts, Self Deployment, Change Password, Name Sorting, Manage Hotkeys, Notifications, Time Format, Auto-start client with Windows, ${support}, Factory Reset`],
  ['ios basic extended', ['General'], `Show Dialpad at Startup, My Numbers, Change Password, Name Sorting, Notifications, Time Format, ${support}, Log Level, Report Crashed on Startup, Factory Reset`],
  ['win10 callsOnly', ['General', 'Chat Options'], undefined],
  ['win10 callsOnly', ['General', 'Notifications'], 'Notify on Missed Call, Flash Taskbar, Notify new Voicemail, Flash Taskbar'],
  ['ios', ['General', 'Notifications'], 'Notify new Chat message, Include message preview, Notify on Missed Call, Notify new Voicemail, Notify new Fax, Notify on incoming call'],
  ['win10 extended', ['Call Settings'], 'Call Using, Default Calling Mode, Show In Call Floater Window, Playback Ringtone, PBX, Quorrel, Conference Access Code'],
  ['win10 extended', ['Voicemail Settings'], 'Change Mailbox PIN, Voicemail Number, Voicemail PIN, Playback Voicemail'],
  ['ios', ['Phone Settings'], 'Call Using, Default Calling Mode, Use Device Ringtone, Control other phones, Prefer mobile network for VoIP, Voicemail, Change Mailbox PIN, Autoplay'],
  ['android KOLBREK_Q770', ['Phone Settings'], 'Call Using, Default Calling Mode, Use Device Ringtone, Control other phones, Set busy during native calls, Status, Voicemail, Voicemail Settings'],
])('%s: %j', (situation, path, labels) => {
  expect(labelsFor(situation, path)).toBe(labels);
});
