import { expect, test } from 'vitest';
import { isRefusal, isSameRecord, readRecord } from './record.ts';

test('a valid record is kept unchanged', () => {
  const record = {
    source: 'pres',
    id: 'bob@uc.test',
    notification: {
      availabilities: { availability: ['AvailableCall'] },
      telephonyState: 'idle',
      inlineText: '<img src=x>',
      other: { more: 1 },
    },
    wspSeq: 7,
  };
  expect(readRecord(record)).toEqual(record);
});

test.each<[what: string, notification: unknown, read: unknown]>([
  ['a text where a list belongs', { availabilities: { availability: 'AvailableIM' } }, ['AvailableIM']],
  ['a text where a record belongs', { availabilities: 'AvailableIM' }, ['AvailableIM']],
  ['nothing', { availabilities: null }, []],
  [
    'other things in the list',
    { availabilities: { availability: [7, null, 'AvailableIM'] } },
    ['AvailableIM'],
  ],
])('availabilities: %s', (_what, notification, read) => {
  expect(readRecord({ id: 'bob', notification })?.notification?.availabilities).toEqual({
    availability: read,
  });
});

test('texts that look like numbers or flags may come as those', () => {
  expect(readRecord({ id: 2001 })).toEqual({ id: '2001' });
  const sent = {
    statusName: 7,
    presencePrivacyValue: true,
    devices: { deviceStatus: { number: 2001, status: 'Online, idle' } },
  };
  const read = {
    statusName: '7',
    presencePrivacyValue: 'true',
    devices: { deviceStatus: [{ number: '2001', status: 'online,idle' }] },
  };
  expect(readRecord({ id: 'bob', notification: sent })?.notification).toEqual(read);
});

test('invalid fields are dropped', () => {
  const notification = {
    telephonyState: {},
    imState: null,
    statusName: ['Busy'],
    inlineText: 'Hi',
    devices: 'x',
  };
  const read = { inlineText: 'Hi', devices: { deviceStatus: [] } };
  expect(readRecord({ id: 'bob', notification })).toEqual({ id: 'bob', notification: read });
  expect(readRecord({ id: 'bob', notification: 'Busy' })).toEqual({ id: 'bob' });
  for (const message of [{}, { id: '' }, { id: {} }, null, 'bob', []])
    expect(readRecord(message)).toBeUndefined();
});

test.each<[notification: object | undefined, refuses: boolean]>([
  [undefined, true],
  [{}, true],
  [{ imState: 'Idle' }, true],
  [{ message: { message: 'Subscription terminated' } }, true],
  [{ message: { message: 'Subscription terminated' }, imState: 'Idle' }, true],
  [{ message: { message: 'Moved' }, imState: 'Idle' }, false],
  [{ telephonyState: 'idle', imState: 'Idle' }, false],
])('%j is a refusal: %s', (notification, refuses) => {
  expect(isRefusal(readRecord({ id: 'bob', notification })!)).toBe(refuses);
});

test('records are compared without their sequence number', () => {
  const record = (wspSeq: number, imState = 'Idle') =>
    readRecord({ id: 'bob', wspSeq, notification: { imState } })!;
  expect(isSameRecord(record(1), record(2))).toBe(true);
  expect(isSameRecord(record(1), record(1, 'Away'))).toBe(false);
});
