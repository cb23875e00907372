import { roof } from '../../core/roof.ts';
import { afterEach, expect, test, vi } from 'vitest';
import { replaceSettings } from '../../core/settings/tree.ts';
import { USER } from './index.ts';
import { Deferred } from '../../core/deferred.ts';
import { isGroupPickupCall, isRayBaumActivated, oneNumberServiceActive } from './gates.ts';
import { PSP } from '../../softphone/index.ts';

Object.assign(roof, { PSP });

const nobody = { ...USER };

function signIn(user: object, server = '9.5'): void {
  Object.assign(USER, { isBasicUser: () => false, isPspEnabled: () => true, ...user });
  replaceSettings({ currentServerVersion: { value: server } });
}

afterEach(() => {
  Object.assign(USER, nobody);
  PSP.supported = () => false;
  replaceSettings({});
});

test.each([
  { pbxType: 'KOLBREK_TQ_SEVEN', server: '9.2', oneNumber: true, pickup: true },
  { pbxType: 'KOLBREK_TQ_SEVEN', server: '9.1', oneNumber: false, pickup: false },
  { pbxType: 'KOLBREK_Q8820', server: '9.4', oneNumber: false, pickup: false },
  { pbxType: 'KOLBREK_Q8820', server: '9.5', oneNumber: false, pickup: true },
  { pbxType: 'VORLUND_7710', server: '9.5', oneNumber: false, pickup: false },
])('$pbxType with a server $server', ({ pbxType, server, oneNumber, pickup }) => {
  signIn({ account: { pbxType } }, server);
  expect([oneNumberServiceActive(), isGroupPickupCall()]).toEqual([oneNumber, pickup]);
  signIn({ account: { pbxType }, isBasicUser: () => true }, server);
  expect([oneNumberServiceActive(), isGroupPickupCall()]).toEqual([false, false]);
});

test('the call server’s kind is known with the first account, and for good', async () => {
  vi.resetModules();
  const { isKolbrekPbx } = await import('./gates.ts');
  const { USER: fresh } = await import('./index.ts');
  expect(isKolbrekPbx()).toBe(false);
  fresh.account = { pbxType: 'KOLBREK_Q770' };
  expect(isKolbrekPbx()).toBe(true);
  fresh.account = {};
  expect(isKolbrekPbx()).toBe(true);
});

test('emergency locations need the loaded component, a softphone and the whole service record', () => {
  const account = { raybaumSecret: 's', raybaumUrl: 'u', heldOrdId: 'h' };
  const script = new Deferred();
  PSP.supported = () => true;
  signIn({ account, raybaumScriptLoaded: () => script });
  expect(isRayBaumActivated()).toBe(false);
  script.resolve();
  expect(isRayBaumActivated()).toBe(true);
  signIn({ account: { ...account, heldOrdId: '' }, raybaumScriptLoaded: () => script });
  expect(isRayBaumActivated()).toBe(false);
});
