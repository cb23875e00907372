import type { nativeCallbacks } from '../../www/app/application/native-callbacks.ts';
import type { AndroidPlugin } from '../../www/app/device/plugin/index.ts';
import type { globals } from '../../www/app/globals.ts';

/** The window, with the objects that the app has put there for its native parts. */
export const app = globalThis as unknown as typeof globals & {
  kivo: { app: typeof nativeCallbacks };
  ANDROID_PLUGIN: typeof AndroidPlugin;
};
