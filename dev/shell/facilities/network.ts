import { build } from '../../../www/app/core/build.ts';
import { getNetworkStatus } from '../../../www/host/network.ts';
import { app } from '../app.ts';
import { answer, page, provide, type Facility } from '../shell.ts';

let isAskedFor = false;

/** On Windows, an app hears of changes once it has asked for them; on a phone, while it isn't in the background. */
const isTold = () => (build.win10 ? isAskedFor : !page.kivo.backgrounded);

/** Windows learns of its network only when somebody wants to hear of it, and until then says that there is none. */
const onWindows = {
  zamPlugin: {
    initNetworkListener: () =>
      answer(() => {
        isAskedFor = true;
        app.ANDROID_PLUGIN.networkStateChanged(navigator.onLine ? 2 : 0, '');
      }),
  },
  Quendar: {
    getNetworkStatus: () =>
      isAskedFor ? getNetworkStatus() : answer(() => page.kivo.cbNetworkStatus(0, '')),
  },
};

export const network: Facility = {
  name: 'Network',
  platforms: ['android', 'ios', 'win10'],
  install() {
    if (build.win10) for (const [name, members] of Object.entries(onWindows)) provide(name, members);
    addEventListener('load', () => {
      const { networkStateChanged } = app.ANDROID_PLUGIN;
      app.ANDROID_PLUGIN.networkStateChanged = (...status) => {
        if (isTold()) networkStateChanged(...status);
      };
    });
  },
};
