import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { installBrowserHost } from '../../../host/index.ts';
import { setUp } from '../../setup.ts';
import { build } from '../build.ts';
import { Messenger, type Message } from '../bus.ts';
import { kivo } from '../kivo.ts';
import { METRICS } from './metrics.ts';
import { ViewUtils } from './view-utils.ts';
import { isLandscape, onSize } from './layout.ts';

let heard: Message[] = [];
const heardNames = () => heard.map(({ name }) => name);
const settled = () => new Promise((resolve) => setTimeout(resolve, 20));
const classes = () => [...ViewUtils.mainDiv!.classList].filter((name) => name !== 'main');

/** Changes the window's size and gives everything that follows from it. */
async function size(width: number, height = 700) {
  heard = [];
  onSize(width, height);
  await settled();
}

beforeAll(async () => {
  installBrowserHost();
  setUp();
  kivo.log = () => {};
  Messenger.addAppMessageListener({ onMessage: (message: Message) => heard.push(message) });
  await vi.waitFor(() => expect(ViewUtils.mainDiv).not.toBeNull());
});
beforeEach(() => size(800));
afterEach(() => Object.assign(build, { browser: true, android: false }));

test('a window that grows and shrinks takes one mode after the other, and its menu with it', async () => {
  expect(classes()).toEqual(['narrow']);
  await size(1300);
  const changes = heard.filter((message) => message.name === 'modeChanged');
  expect(changes.map(({ oldMode, newMode }) => [oldMode?.name, newMode?.name])).toEqual([['narrow', 'wide']]);
  expect(classes()).toEqual(['wide', 'expanded-menu']);
  await size(1279);
  expect(classes()).toEqual(['split']);
  expect(ViewUtils.mainDiv!.style.width).toBe('1279px');
});

test.each([
  ['an equal size', 800, 700],
  ['a minimised window', 0, 0],
])('%s changes nothing', async (_name, width, height) => {
  await size(width, height);
  expect([heard, kivo.v.w, classes()]).toEqual([[], 800, ['narrow']]);
});

test('a width without a mode keeps the current one', async () => {
  const { narrow, split, wide } = METRICS.modes;
  for (const mode of [narrow, split, wide]) mode!.minW ??= 500;
  await size(400);
  expect([METRICS.currentMode?.name, heardNames()]).toEqual(['narrow', ['resize']]);
  delete narrow!.minW;
});

test('a hidden menu keeps its state for when it shows again', async () => {
  await size(1300);
  kivo.app.hideMenu(true);
  expect(classes()).toEqual(['wide', 'menu-left-hidden']);
  await size(1000);
  kivo.app.hideMenu(false);
  expect(classes()).toEqual(['split']);
  kivo.app.hideMenu(true);
  await size(1300);
  kivo.app.hideMenu(false);
  expect(classes()).toEqual(['wide', 'expanded-menu']);
});

test('a phone tells each turn once, and whether its keyboard made the window smaller', async () => {
  Object.assign(build, { browser: false, android: true });
  kivo.softKeyboardShowing = () => false;
  await size(400, 700);
  await size(700, 400);
  expect(heardNames().filter((name) => name === 'rotate')).toHaveLength(1);
  expect(heardNames()).toContain('keyboardDidHide');
  expect(classes()).toContain('landscape');
  kivo.softKeyboardShowing = () => true;
  await size(700, 300);
  expect(heardNames()).toContain('keyboardWillShow');
  expect(heardNames()).not.toContain('rotate');
});

test.each([
  [500, 400, undefined, true],
  [400, 400, undefined, false],
  [400, 400, 90, true],
  [400, 400, 0, false],
])('%i×%i, turned %s: landscape %s', (width, height, orientation, expected) => {
  expect(isLandscape(width, height, orientation)).toBe(expected);
});
