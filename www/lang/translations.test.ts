import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { writeTables } from '../../tools/tables.ts';
import type { LocaleTable, TextKey } from '../app/core/locale.ts';
import { readTable } from '../app/core/text/table-file.ts';
import { locales } from '../start/record.ts';
import { en } from './en.ts';
import { translations } from './translations.ts';

/** A person tells them apart by their words alone, so within one place no two may be equal. */
const neighbours: Record<string, TextKey[]> = {
  'page titles': [
    'Home',
    'Inbox',
    'Phone',
    'Voicemail',
    'Chat',
    'Messages',
    'Contacts',
    'ManageStatus',
    'Schedules',
    'RingGroups',
    'HuntGroups',
    'SelectContacts',
    'SearchAll',
    'Settings',
  ],
  'menu entries': ['Home', 'Phone', 'Messages', 'Meetings', 'ConferenceAdHoc', 'Contacts', 'Settings'],
  'settings entries': [
    'General',
    'CallSettings',
    'EmergencyLocation',
    'PresencePrivacy',
    'ManageStatus',
    'Locations',
    'CalendarIntegration',
    'Schedules',
    'HuntGroup',
    'About',
  ],
  'dialogs by name': [
    'Availability',
    'CallUsing',
    'DefaultCallingMode',
    'ChoosePicture',
    'ChoosePictureMob',
    'AddSpeedDialShortcut',
    'AddUrlShortcut',
  ],
  'name orders': ['FirstLast', 'LastFirst'],
  'quick actions': ['Call', 'Chat', 'ConferenceAdHoc', 'VideoMeet', 'MeetApp', 'DefaultEmailField', 'More'],
  'calling devices': ['NoZam', 'Softphone', 'DeskPhone', 'Voicemail', 'GetCallBack', 'Prompt'],
  'call forwarding': ['UsePbxDefault', 'DravixClientDefault', 'NoDiversion'],
  'call buttons': ['Mute', 'Speaker', 'SwitchCamera', 'Keypad', 'Hold', 'More'],
  statuses: ['CallInitiated', 'ManageStatus', 'LoggedOff'],
  'conversation menu': ['Hide', 'Delete', 'Leave', 'Copy'],
  'sign-in button': ['NextWithArrow', 'Login', 'Reset'],
  'calendar states': ['NoConfiguration', 'Configured', 'Success', 'Failed'],
  'voicemail notices': ['FailedToFetchVM', 'FailedToFetchVMNoServer', 'NoVoiceMails'],
};

let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'tables-'));
  await writeTables(folder);
});
afterAll(() => rm(folder, { recursive: true }));

describe.each(locales)('the table of %s', (code) => {
  let table: LocaleTable;
  beforeAll(async () => {
    table = readTable(await readFile(join(folder, `base.${code.replace('_', '.')}.locale`), 'utf8'));
  });

  const { same = [], spacedOtherwise = [], S: worded = {} } = translations[code] ?? {};
  const keysWhere = (holds: (text: string, english: string) => boolean) =>
    (Object.keys(en.S) as TextKey[]).filter((key) => holds(table.S[key], en.S[key]));

  test('has the English keys in their order, each with a text and the English placeholders', () => {
    const placeholders = (text: string) => String(text.match(/\{\d\}/g)?.sort());
    expect(Object.keys(table.S)).toEqual(Object.keys(en.S));
    expect(keysWhere((text, english) => !text.trim() && !!english.trim())).toEqual([]);
    expect(keysWhere((text, english) => placeholders(text) !== placeholders(english))).toEqual([]);
  });

  test('has the English line breaks and edge blanks, but where it says otherwise', () => {
    const spacing = (text: string) =>
      String([text.split('\n').length, text.startsWith(' '), text.endsWith(' ')]);
    const differing = keysWhere((text, english) => spacing(text) !== spacing(english));
    expect(differing.sort()).toEqual(spacedOtherwise.toSorted());
  });

  test('passes no English text off as translated', () => {
    expect(keysWhere((text, english) => text === english).filter((key) => key in worded)).toEqual([]);
    expect(same.filter((key) => key in worded)).toEqual([]);
  });

  test('has a name for each day and month', () => {
    const { DaysAbbrev, DaysFull, DaysShort, MonthsFull, MonthsShort } = table;
    expect([DaysAbbrev, DaysFull, DaysShort].map((days) => days.length)).toEqual([7, 7, 7]);
    expect([MonthsFull, MonthsShort].map((months) => months.length)).toEqual([12, 12]);
  });

  test('tells apart what stands in one place', () => {
    const places = Object.entries(neighbours).map(([place, keys]) => [
      place,
      keys.map((key) => table.S[key]),
    ]);
    expect(places).toEqual(places.map(([place, texts]) => [place, [...new Set(texts)]]));
  });
});

test('English holds the keys that the table files of all releases share', () => {
  expect(Object.keys(en.S).indexOf('ForgotCurrentPassword')).toBe(1720);
});

const { S } = en;
test.each([
  [`${S.MinMaxLengthStart}8 - 16${S.MinMaxLengthEnd}`, '- Must be 8 - 16 characters in length'],
  [`${S.PwdHistoryStart}5${S.PwdHistoryEnd}`, '- Must not be the same as recently used 5 passwords'],
  [S.CallOn + S.AnotherDevice, 'Call on another device'],
  [S.EmergencyCallMsg + S.NoLocationOnEmergencyCall, 'Emergency call in progress, your location is not set.'],
  [
    `Ann${S.DavavaStatusInvitePt1}Bob${S.DavavaStatusInviteAnd}Carl${S.DavavaStatusInvitePt2}`,
    'Ann invited Bob and Carl to join this stream.',
  ],
  [
    S.ConfigurationNumberError.replace('{0}', S.AndCtiDevices),
    'Softphone, Voicemail and Deskphone and CTI Devices are configuration numbers and cannot be deleted.',
  ],
])('joined English texts read as one: %s', (joined, sentence) => {
  expect(joined).toBe(sentence);
});
