import { build } from '../../../www/app/core/build.ts';
import { app } from '../app.ts';
import { page, provide, type Facility } from '../shell.ts';

let isAskedFor = false;

/** On Windows, an app hears of changes once it has asked for them; on a phone, while it isn't in the background. */
const isTold = () => (build.win10 ? isAskedFor : !page.kivo.backgrounded);

export const network: Facility = {
  name: 'Network',
  platforms: ['android', 'win10'],
  install() {
    if (build.win10) provide('zamPlugin', { initNetworkListener: () => void (isAskedFor = true) });
    addEventListener('load', () => {
      const { networkStateChanged } = app.ANDROID_PLUGIN;
      app.ANDROID_PLUGIN.networkStateChanged = (...status) => {
        if (isTold()) networkStateChanged(...status);
      };
    });
  },
};
