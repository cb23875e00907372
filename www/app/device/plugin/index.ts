import { addressBook, addressBookAnswers } from './address-book.ts';
import { davava } from './davava.ts';
import { device } from './device.ts';
import { diagnostics } from './diagnostics.ts';
import { elsewhere } from './other-platforms.ts';
import { files } from './files.ts';
import { forwarded, questions } from './forwarded.ts';
import { network } from './network.ts';
import { notices } from './notices.ts';
import { permissions, permissionsCallback } from './permissions.ts';
import { phone } from './phone.ts';
import { barcodeCallback, scanBarcode } from './scanner.ts';

type TokenListener = (token: string) => void;
/** A push of the cloud platform, as Android hands it over. */
type PushListener = (push: { getData(): Record<string, unknown> }) => void;

/**
 * The platform plugin of every build: the app's side of the native part (`zamPlugin`), which a plain browser has
 * too. It stands on the window as `PLATFORM_PLUGIN` and `ANDROID_PLUGIN`; the app reaches it through its slots.
 */
export const AndroidPlugin = {
  ...elsewhere,
  ...forwarded,
  ...questions,
  ...permissions,
  ...notices,
  ...phone,
  ...network,
  ...device,
  ...addressBook,
  ...files,
  ...diagnostics,
  ...davava,
  scanBarcode,

  // The cloud platform's push adapter listens here. The native part calls what is kept, when there is something.
  listenerCallback: null as TokenListener | null,
  wz_onNotificationListenerCallback: null as PushListener | null,
  setWZPushTokenListener(listener: TokenListener): void {
    AndroidPlugin.listenerCallback = listener;
  },
  clearWZPushTokenListener(): void {
    AndroidPlugin.listenerCallback = null;
  },
  sendTokenWZTokenUpdateListener(token: string): void {
    AndroidPlugin.listenerCallback?.(token);
  },
  setWZNotificationReceivedListner(listener: PushListener): void {
    AndroidPlugin.wz_onNotificationListenerCallback = listener;
  },
};

/** What the native part answers to on `kivo`. */
export const nativeAnswers = { ...addressBookAnswers, permissionsCallback, barcodeCallback };
