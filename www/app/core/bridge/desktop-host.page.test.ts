import { afterAll, beforeAll, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { kivo } from '../kivo.ts';
import { namespace } from '../namespace.ts';
import { bridge } from './index.ts';
import { qd$ } from './promises.ts';

/** The desktop host has none of the shell's objects for what it leaves to the page: to call one would fail. */
beforeAll(() => {
  Object.assign(kivo, namespace, bridge);
  Object.assign(window, { pelorin: true, Quendar: {} });
});
afterAll(() => {
  Object.assign(window, { pelorin: undefined, Quendar: undefined });
});

test('files stay in the page', async () => {
  await qd$.saveTextFile('settings.txt', { logLevel: 31 });
  expect(await qd$.loadTextFile('settings.txt', true)).toEqual({ logLevel: 31 });
  expect(await qd$.loadTextFile('missing.txt', true)).toBeNull();
});

test('there is no soft keyboard, splash screen or orientation', () => {
  kivo.onModelLoaded();
  kivo.removeSplash();
  kivo.allowDirections(true, false);
  kivo.setSoftKeyboardResizeMode(kivo.KEYBOARD_RESIZES);
  kivo.hideSoftKeyboard();
  kivo.clearUiResponseMap();
  expect(kivo.softKeyboardShowing()).toBe(false);
});

test('the page plays its sounds', async () => {
  await userEvent.click(document.body);
  const silence = `data:audio/wav;base64,${btoa('RIFF$\0\0\0WAVEfmt \x10\0\0\0\x01\0\x01\0@\x1f\0\0@\x1f\0\0\x01\0\b\0data\0\0\0\0')}`;
  const sound = kivo.playSound(silence, 'audio/wav', 40, true) as HTMLAudioElement;
  expect([sound.volume, sound.loop, sound.paused]).toEqual([0.4, true, false]);
  kivo.stopSound(sound);
  expect(sound.paused).toBe(true);
});

test('an element keeps its touches where it stands on the page', () => {
  const frame = document.createElement('div');
  frame.style.cssText = 'position: absolute; left: 100px; top: 50px';
  const button = document.createElement('button');
  button.style.cssText =
    'position: absolute; left: 20px; top: 14px; width: 40px; height: 32px; box-sizing: border-box';
  frame.append(button);
  document.body.append(frame);
  Object.assign(kivo.v, { w: 200, h: 640 });

  let areas = '';
  Object.assign(window, { Quendar: { setUiResponseMap: (text: string) => (areas = text) } });
  const map = new kivo.UiResponseMap(false);
  map.addElement(button, true);
  map.setActive();
  expect(JSON.parse(areas)).toEqual([0, 1, 0.6, 0.1, 0.2, 0.05]);
});
