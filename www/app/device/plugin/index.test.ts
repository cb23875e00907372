import { expect, test, vi } from 'vitest';
import { PHONE } from '../../calls/dial/phone.ts';
import { DialogUtils } from '../../widgets/dialogs/dialog-utils.ts';
import { bridge } from '../../core/bridge/index.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { namespace } from '../../core/namespace.ts';
import { slots } from '../../core/slots.ts';
import { AndroidPlugin as plugin, nativeAnswers } from './index.ts';
import { nativePart } from './native.fixture.ts';

const uiCalls: unknown[][] = [];
const shell = { pluginUiControl: (...values: unknown[]) => uiCalls.push(values) };
Object.assign(globalThis, { Quendar: shell });
Object.assign(kivo, namespace, bridge, nativeAnswers, { app: {} });
Object.assign(kivo.v, { w: 400, h: 800 });
const texts = { MinimizeSharing: 'Minimize sharing', ReturnToCall: 'Return To Call' };
Locale.S = new Proxy({ ...texts } as unknown as typeof Locale.S, {
  get: (given, name: string) => (given as Record<string, string>)[name] ?? name,
});

test.each<[string, () => unknown, unknown[]]>([
  ['a number for the phone', () => plugin.makePhoneCall('+1 2-3#4*5;6 x'), ['makeCall', 'tel:+123%234*5;6']],
  ['a flag', () => plugin.terminateProcess(), ['terminateProcess', false]],
  ['a notice by text', () => plugin.clearNotification('chat', 'abc'), ['clearNotification', 'chat', 96354]],
  ['all notices of a type', () => plugin.clearNotification('chat'), ['clearNotification', 'chat', NaN]],
  ['a mail', () => plugin.sendDiagnosticsEmail('log'), ['sendDiagnosticsEmail', 'log', '', false, '', '']],
  [
    'geofences',
    () => plugin.updateServiceGeofences('https://uc.test', 'Basic YTpi', [{ id: 1 }]),
    ['updateServiceGeofences', 'https://uc.test', 'Basic YTpi', '[{"id":1}]'],
  ],
  [
    'collaboration',
    () => plugin.davavaSetup(undefined, 'secret', () => {}, true, 0),
    ['davavaSetup', null, 'secret', true, 0, null, null],
  ],
  ['a chat', () => plugin.davavaOpenChat('b1', 0, 0, 10, 10), ['davavaOpenChat', 'b1', 0]],
  [
    'its texts',
    () => plugin.setDavavaLocaleStrings(),
    ['setDavavaLocaleStrings', 'Minimize sharing', 'Return To Call'],
  ],
])('the native part gets %s as it wants it', async (_, run, call) => {
  const calls = nativePart({ hasPermissions: () => true });
  await run();
  expect(calls.filter(([name]) => name !== 'hasPermissions')).toEqual([call]);
});

test('a native part without the meeting’s timer or voice is asked for neither', () => {
  Object.assign(globalThis, { zamPlugin: {} });
  plugin.stopDavavaMeetBannerCallTimer();
  plugin.blockDavavaVoip(true);
});

test('native views lie above each other, and the lowest place stays free', () => {
  plugin.removeDavavaPlugin('none');
  plugin.addDavavaPlugin('chat');
  plugin.addDavavaPlugin('meet', 100, 200, 200, 400);
  plugin.addDavavaPlugin('top', 0, 0, 0, 0, 9);
  expect(uiCalls.slice(1)).toEqual([
    [0, 'zamPlugin', 'chat', 0, 0, 1, 1, 0],
    [0, 'zamPlugin', 'meet', 0.25, 0.25, 0.5, 0.5, 1],
    [0, 'zamPlugin', 'top', 0, 0, 1, 1, 9],
  ]);
});

test('malformed answers are logged without their text and give no value', async () => {
  const lines: string[] = [];
  nativePart({
    log: (_level, tag, text) => lines.push(`${tag}: ${text}`),
    getChannelData: () => '{"token":"t0p',
  });
  slots.PLATFORM_PLUGIN = plugin;
  const heard: unknown[] = [];
  plugin.davavaSetup(1, 2, (...event) => heard.push(event), 3, 4);
  plugin.onDavavaResult('{"type":');
  plugin.onDavavaResult('{"type":"left"}');
  expect(await plugin.getChannelData()).toBeUndefined();
  slots.PLATFORM_PLUGIN = null;
  expect(heard).toEqual([[true, { type: 'left' }]]);
  expect(lines.filter((line) => line.startsWith('JSON parse error'))).toHaveLength(2);
  expect(lines.join()).not.toContain('t0p');
});

test('what the native part reports reaches its listener, whose failure it never sees', async () => {
  vi.useFakeTimers();
  nativePart({ getPhoneActiveState: () => true });
  const heard: unknown[] = [];
  plugin.phoneStateChanged(true);
  plugin.onPhoneStateChange((inUse) => heard.push(inUse), true);
  expect(heard).toEqual([]);
  vi.runAllTimers();
  vi.useRealTimers();
  plugin.phoneStateChanged(false, true);
  plugin.onNetworkStateChange(() => {
    throw new Error('listener');
  });
  plugin.networkStateChanged(0, 'wifi');
  expect(heard).toEqual([true, false]);
  expect(PHONE.isUsingConnectionService).toBe(true);
});

test('a scan needs the camera: a refusal is explained, and a closed scanner gives no code', async () => {
  const showToast = vi.spyOn(DialogUtils, 'showToast').mockReturnValue({} as never);
  nativePart({ requestUserPermissions: (_, code) => kivo.permissionsCallback(code, [false]) });
  await expect(plugin.scanBarcode()).rejects.toThrow();
  expect(showToast.mock.calls).toEqual([['GivePermissionInSettings', 'PermissionRequired']]);

  const codes = ['', 'https://link'];
  nativePart({ hasPermissions: () => true, scanBarcode: () => kivo.barcodeCallback(codes.shift()!) });
  await expect(plugin.scanBarcode()).rejects.toThrow();
  expect(await plugin.scanBarcode()).toBe('https://link');
});

test('a file is saved where the user allows it', async () => {
  const save = () =>
    plugin.saveFile('QQ==', 'a.txt').then(
      () => 'saved',
      (reason) => reason,
    );
  nativePart({ requestUserPermissions: (_, code) => kivo.permissionsCallback(code, []) });
  expect(await save()).toBe('notPermitted');
  const outcomes = [false, true];
  const calls = nativePart({
    hasPermissions: () => true,
    saveFile: () => plugin.saveFileCallback(outcomes.shift()!),
  });
  expect([await save(), await save()]).toEqual([undefined, 'saved']);
  expect(calls.at(-1)).toEqual(['saveFile', 'a.txt', 'QQ==']);
});
