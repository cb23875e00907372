import { beforeAll, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';
import { platformWith } from '../../core/platform.fixture.ts';
import { slots } from '../../core/slots.ts';
import { AVDEVICEMODEL } from '../../softphone/devices.ts';
import { setStackState } from '../../softphone/front/stack-state.ts';
import { PSP } from '../../softphone/index.ts';
import { prepareFrame } from '../main/frame.fixture.ts';
import { showDevices } from './device-menu.ts';

beforeAll(async () => {
  await prepareFrame();
  Object.assign(kivo.v, { w: innerWidth, h: innerHeight });
});

/** Tells of the devices as the shell does when somebody plugs a microphone in or pulls it out. */
function plug(...names: string[]): Promise<void> {
  const list = names.map((Name) => ({ ID: Name, Name, Category: 'Audio', Direction: 'Capture' }));
  slots.PLATFORM_PLUGIN = platformWith({
    getAVDevices: async () => JSON.stringify(list),
    selectAVDevice: () => undefined,
    log: () => undefined,
  });
  return AVDEVICEMODEL.getDevicesFromNative();
}

test('the open menu follows the devices of the host, and offers none that is gone', async () => {
  Object.assign(build, { browser: false, win10: true });
  vi.spyOn(PSP, 'isPspOn').mockReturnValue(true);
  const microphone = page.getByRole('menuitem', { name: /^Microphone/ });
  const offered = () =>
    Array.from(document.querySelectorAll('.popup-submenu:not(.hidden) li'), (row) => row.textContent);

  await plug('Built-in');
  showDevices(200, 20, { direction: 'down' });
  await plug('Built-in', 'Headset');
  await userEvent.hover(microphone);
  await expect.poll(offered).toEqual(['Built-in', 'Headset']);

  await plug('Built-in');
  expect(offered()).not.toContain('Headset');
  await plug();
  await expect.element(microphone).toHaveAttribute('aria-disabled', 'true');
});

test('a menu that was opened while the softphone had no connection can be used once that is back', async () => {
  Object.assign(build, { browser: false, win10: true });
  vi.spyOn(PSP, 'isPspOn').mockReturnValue(true);
  const microphone = page.getByRole('menuitem', { name: /^Microphone/ });
  await plug('Built-in');
  setStackState(PSP.PSP_Offline);
  showDevices(200, 20, { direction: 'down' });
  await expect.element(microphone).toHaveAttribute('aria-disabled', 'true');
  setStackState(PSP.PSP_Ready);
  await expect.element(microphone).not.toHaveAttribute('aria-disabled', 'true');
});
