import { describeBrowser, deviceId } from '../../../www/host/device.ts';
import { answer, page, provide, type Facility } from '../shell.ts';

const memoryKey = (key: string) => `shell.memory.${key}`;

/** What an iPhone is, and what it remembers for the app while another site's page is open. */
export const iphone: Facility = {
  name: 'iPhone',
  platforms: ['ios'],
  install() {
    const data = { UI: deviceId(), ...describeBrowser(navigator), HM: 'iPhone15,2', OJ: 17, version: 17 };
    provide('Quendar', { getPlatformData: () => answer(() => page.kivo.platformDataCallback(data)) });
    // Added later, as these functions belong to the platform plugin that the app puts on the window.
    addEventListener('DOMContentLoaded', () =>
      provide('PLATFORM_PLUGIN', {
        // A question that is never answered.
        applicationBadgeValue: () => new Promise(() => {}),
        saveInMemValue: async (value: string, key: string) => sessionStorage.setItem(memoryKey(key), value),
        getInMemValue: async (key: string) => ({ value: sessionStorage.getItem(memoryKey(key)) }),
        deleteInMemValue: async (key: string) => sessionStorage.removeItem(memoryKey(key)),
      }),
    );
  },
};
