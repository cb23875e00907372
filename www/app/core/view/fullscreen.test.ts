import { expect, test } from 'vitest';
import * as bus from '../bus.ts';
import { FULLSCREEN } from './fullscreen.ts';

test('every change is announced once', async () => {
  const heard: boolean[] = [];
  bus.on('fullscreenChanged', ({ fullscreen }) => heard.push(fullscreen));
  FULLSCREEN.setFullscreen(true);
  FULLSCREEN.setFullscreen(true);
  FULLSCREEN.toggleFullscreen();
  expect(FULLSCREEN.getFullscreen()).toBe(false);
  await expect.poll(() => heard).toEqual([true, false]);
});
