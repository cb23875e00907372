import { expect, test } from 'vitest';
import { auditRecord, isComplete, type AuditFacts } from './audit-record.ts';
import { configurationOf } from './configuration.ts';

const facts: AuditFacts = {
  time: 5,
  contactId: 'c1',
  os: 'osx',
  buildNumber: '7',
  isPhone: false,
  isVirtual: false,
  helper: { instanceId: 'h1', version: '1.4', isOpen: true },
  reference: 'uri',
};
const none = 'No location URI';

test.each([
  [
    'request',
    {},
    { uniqueDeviceId: 'h1', requestTime: 5, locationUri: 'uri', vnhInfo: 'Build - 7, VNH -  1.4' },
    true,
  ],
  ['request', { reference: '' }, { locationUri: none, iconTime: 5 }, true],
  [
    'update',
    { isVirtual: true },
    { uniqueDeviceId: 'VIRTUAL ENVIRONMENT', updateTime: 5, vnhInfo: 'Build - 7' },
    true,
  ],
  ['emergency', { helper: { isOpen: false } }, { vnhInfo: 'Build - 7 VNH NOT RUNNING' }, false],
  [
    'emergency',
    { isPhone: true, reference: null, helper: { isOpen: false } },
    { uniqueDeviceId: null, locationUriSent: none, emergencyNumberCallTime: 5, vnhInfo: 'Build - 7' },
    true,
  ],
] as const)('the audit record of a %s with %j', (event, changes, members, isSent) => {
  const now = { ...facts, ...changes };
  expect(auditRecord(event, now)).toMatchObject(members);
  expect(isComplete(auditRecord(event, now), now.isPhone)).toBe(isSent);
});

test.each([
  [{ type: 'SoftPhone', zrgSipUserName: 'ann@a@b', number: '81' }, 'ann'],
  [{ type: 'SoftPhone', zrgSipUserName: '', number: '81' }, '81'],
  [{ type: 'DeskPhone', number: '1' }, undefined],
])('Intrado knows the owner of %j as %s', (line, id) => {
  expect(configurationOf({ locationServerType: 'Intrado' }, 'ann@uc.test', [line])?.params).toEqual(
    id && expect.objectContaining({ subscriberId: id, userId: id }),
  );
});

test('the provider’s type is read in any case, and its address without a trailing slash', () => {
  const account = { locationServerType: 'REDSKY', raybaumUrl: 'https://held.test/' };
  expect(configurationOf(account, 'ann@uc.test', [])).toMatchObject({
    type: 'RedSky',
    params: { url: 'https://held.test' },
  });
});
