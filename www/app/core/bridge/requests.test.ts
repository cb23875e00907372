import { beforeAll, expect, test } from 'vitest';
import { kivo } from '../kivo.ts';
import { namespace } from '../namespace.ts';
import { bridge } from './index.ts';

beforeAll(() => {
  Object.assign(kivo, namespace, bridge);
});

/** Records the shell's calls with their arguments. */
function told(ask: () => void): unknown[][] {
  const calls: unknown[][] = [];
  const recorder = new Proxy(
    {},
    {
      get:
        (_, name) =>
        (...values: unknown[]) =>
          calls.push([name, ...values]),
    },
  );
  Object.assign(globalThis, { Quendar: recorder, QdToolbar: recorder, QdProgress: recorder });
  Object.assign(kivo.v, { w: 360, h: 640 });
  ask();
  return calls;
}

test.each<[string, () => void, unknown[]]>([
  ['a photo by default', () => kivo.takePhoto(), ['takePhoto', 'c', 640, 'false']],
  ['a new size, without its event', () => (kivo.onResize as (event: object) => void)({}), ['onResize']],
  ['the way to the background', () => kivo.returnToPhone(false), ['sendToBackground']],
  ['the way to the phone', () => kivo.returnToPhone(), ['returnToPhone']],
  [
    'a layer in fractions',
    () => kivo.addPluginUI('psp', 'views', 180, 64, 90, 320),
    ['pluginUiControl', 0, 'psp', 'views', 0.5, 0.1, 0.25, 0.5, -1],
  ],
  [
    'a shown layer',
    () => kivo.showPluginUI('psp', 'views'),
    ['pluginUiControl', 3, 'psp', 'views', 1, 0, 0, 0, 0],
  ],
  ['a transparent page', () => kivo.makeUITransparent(), ['makeUITransparent', 1, -1, 0, 0, 255]],
  ['a cancelled download', () => kivo.cancelDownload(7), ['download', 7, '', '', '', false, '', '']],
  [
    'a date',
    () => kivo.pickDate(new Date(2024, 2, 15), null, new Date(2024, 2, 16).getTime()),
    ['pickDate', 32 * (12 * 2024 + 2) + 15, 0, 32 * (12 * 2024 + 2) + 16],
  ],
  [
    'the sign-in page',
    () => kivo.goToRedirectUrl('https://id.example/'),
    ['openRemote', 'DRAVIXWZ', 'https://id.example/', expect.any(Function), 0, -1, -1, -1, -1],
  ],
])('tells the shell of %s', (_name, ask, call) => {
  expect(told(ask)).toEqual([call]);
});

test('sounds are numbered, and one without a file is none', () => {
  const ids: unknown[] = [];
  const calls = told(() => {
    ids.push(
      kivo.playSound('a.wav', 'audio/wav', '50'),
      kivo.playSound(''),
      kivo.playSound('b.wav', '', 40, true, 1),
    );
  });
  const first = ids[0] as number;
  expect(ids).toEqual([first, null, first + 1]);
  expect(calls).toEqual([
    ['playSound', first, 'a.wav', 'audio/wav', 100, false, 0],
    ['playSound', first + 1, 'b.wav', '', 40, true, 1],
  ]);
});

test.each([
  ['https://example.org/a?b#c', true],
  ['HTTP://example.org', true],
  ['mailto:ann@example.org', true],
  ['tel:+4930123456,,12#', true],
  ['pellicapp://open?x=1', true],
  ['vorlund.nwh://', true],
  ['javascript:alert(1)', false],
  [' java\nscript:alert(1)', false],
  ['file:///etc/passwd', false],
  ['intent://scan/#Intent;scheme=zxing;end', false],
  ['example.org', false],
])('opens %s outside the app: %s', (url, opens) => {
  expect(told(() => kivo.externalUrl(url))).toEqual(opens ? [['externalUrl', url]] : []);
});

test('the bars are sent as their records say', () => {
  const calls = told(() => {
    kivo.navBar.title = 'Calls';
    kivo.navBar.rightText = ['All', 'Missed'];
    kivo.navBar.gradient = 3;
    kivo.navBar.onSelect(1);
    kivo.navBar.update();
    kivo.toolBar.items = ['Home', { image: 'call.png', badge: 2 }];
    kivo.toolBar.update();
  });
  expect(calls).toEqual([
    ['updateNavBar', undefined, '', 'Calls', 'All|Missed', 2, 1, null, null, '', '3'],
    ['beginUpdate'],
    ['addItem', '', 'Home', 0],
    ['addItem', '', 'call.png', 2],
    ['setMenu', false],
    ['endUpdate', undefined, 1],
  ]);
});
