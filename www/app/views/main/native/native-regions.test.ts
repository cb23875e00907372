import { expect, test } from 'vitest';
import { pageRegions, type Scene } from './native-regions.ts';

const header = '0 0 400 63';
const channel: Scene = {
  width: 400,
  height: 800,
  device: 'android',
  controls: [{ l: 0, t: 0, w: 400, h: 63 }],
  isCovered: false,
  notification: undefined,
  hasStrip: false,
  hasMenu: false,
  hasKeyboard: false,
  isInChannel: true,
};

test.each<[string, Partial<Scene>, string[] | undefined]>([
  ['a channel', {}, [header]],
  ['no native view', { controls: undefined, hasStrip: true }, undefined],
  ['a dialog', { isCovered: true }, undefined],
  ['a banner', { notification: { l: 10, t: 0, w: 380, h: 150 } }, [header, '10 0 380 150']],
  ['the menu', { hasMenu: true }, [header, '0 757 35 43', '365 757 35 43']],
  ['the menu and a notch', { hasMenu: true, device: 'notched' }, [header, '0 737 35 43', '365 737 35 43']],
  ['the menu and the keyboard', { hasMenu: true, hasKeyboard: true }, [header]],
  ['a call above a channel', { hasStrip: true }, [header, '0 0 400 44']],
  [
    'a call above a meeting on iOS',
    { hasStrip: true, isInChannel: false, device: 'ios' },
    [header, '0 0 400 64', '0 160 15 565', '385 160 15 565'],
  ],
  [
    'a narrow window',
    { hasMenu: true, isInChannel: false, width: 200 },
    [header, '0 95 30 640', '170 95 30 640'],
  ],
])('who takes the touches with %s', (_, change, regions) => {
  expect(pageRegions({ ...channel, ...change })?.map(({ l, t, w, h }) => `${l} ${t} ${w} ${h}`)).toEqual(
    regions,
  );
});
