import { answer, page } from './page.ts';

/** The features for which a browser asks its user. */
type Feature = 'microphone' | 'camera' | 'notifications' | 'geolocation';

/**
 * What the app's permissions, which are those of a phone, mean in a browser. "granted" needs no question there.
 * Permissions that aren't listed are refused, such as the address book.
 */
const meanings: Record<string, Feature | 'granted'> = {
  'android.permission.RECORD_AUDIO': 'microphone',
  'android.permission.READ_PHONE_STATE': 'granted',
  'android.permission.CAMERA': 'camera',
  'android.permission.USE_FULL_SCREEN_INTENT': 'notifications',
  'android.permission.ACCESS_COARSE_LOCATION': 'geolocation',
  'android.permission.ACCESS_FINE_LOCATION': 'geolocation',
  'android.permission.READ_EXTERNAL_STORAGE': 'granted',
  'android.permission.WRITE_EXTERNAL_STORAGE': 'granted',
  'android.permission.CALL_PHONE': 'granted',
};

const granted = new Set<Feature>();

/** Keeps the answers ready, as the app wants them at once and a browser gives them later. */
export function followPermissions(): void {
  const features: Feature[] = ['microphone', 'camera', 'notifications', 'geolocation'];
  for (const name of features) {
    // Some browsers don't tell about every feature. Those are only known once the user was asked.
    navigator.permissions
      ?.query({ name: name as PermissionName })
      .then((status) => {
        const note = () => setGranted(name, status.state === 'granted');
        status.onchange = note;
        note();
      })
      .catch(() => {});
  }
}

export const permissions = {
  hasPermissions: (names: readonly string[]): boolean => names.every(isGranted),

  async requestUserPermissions(names: readonly string[], code: number): Promise<void> {
    for (const feature of new Set(names.map((name) => meanings[name]))) {
      if (!feature || feature === 'granted' || granted.has(feature)) continue;
      setGranted(feature, await questions[feature]().catch(() => false));
    }
    answer(() => page.kivo.permissionsCallback(code, names.map(isGranted)));
  },
};

function isGranted(name: string): boolean {
  const meaning = meanings[name];
  return meaning === 'granted' || (meaning !== undefined && granted.has(meaning));
}

function setGranted(feature: Feature, allowed: boolean): void {
  if (allowed) granted.add(feature);
  else granted.delete(feature);
}

/** How to make the browser ask its user: it does so when the feature is first used. */
const questions: Record<Feature, () => Promise<boolean>> = {
  microphone: () => tryMedia({ audio: true }),
  camera: () => tryMedia({ video: true }),
  notifications: async () => (await Notification.requestPermission()) === 'granted',
  geolocation: () =>
    new Promise((resolve) =>
      navigator.geolocation.getCurrentPosition(
        () => resolve(true),
        // If the position can't be found, the user has allowed it all the same.
        ({ code, PERMISSION_DENIED }) => resolve(code !== PERMISSION_DENIED),
        { maximumAge: Infinity, timeout: 10_000 },
      ),
    ),
};

async function tryMedia(kind: MediaStreamConstraints): Promise<boolean> {
  const stream = await navigator.mediaDevices.getUserMedia(kind);
  for (const track of stream.getTracks()) track.stop();
  return true;
}
