import { build } from '../../core/build.ts';
import { parseAnswer, zamPlugin } from './native.ts';

/** Facts about the device, and what lets the app work while nobody looks at it. */
export const device = {
  /** Settles without a value when the native part gives no JSON. */
  getChannelData: async (): Promise<unknown> => parseAnswer('getChannelData', zamPlugin().getChannelData()),

  /** Android puts idle apps to sleep, unless the user exempts them. */
  needsRequestIgnoreBatteryOptimizations: (): boolean =>
    build.android && zamPlugin().needsRequestIgnoreBatteryOptimizations(),
  deviceSupportsBatteryOptimizations: (): boolean =>
    build.android && zamPlugin().deviceSupportsBatteryOptimizations(),
  triggerRequestIgnoreBatteryOptimizations(): void {
    if (build.android) zamPlugin().triggerRequestIgnoreBatteryOptimizations();
  },

  /** The native part tells the server by itself when the user comes to one of these places, or leaves it. */
  updateServiceGeofences: (restUri: string, auth: string, geofences: readonly unknown[]): void =>
    zamPlugin().updateServiceGeofences(restUri, auth, JSON.stringify(geofences)),
  /** The native part reads the cloud's pushes with this token. */
  setFerrunTokenAndCloud: (token: unknown, cloud: string): void =>
    zamPlugin().setFerrunTokenAndCloud(JSON.stringify(token), cloud),
};
