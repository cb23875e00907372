import { answer, page } from './page.ts';

/** What a browser asks its user about. */
type Feature = 'microphone' | 'camera' | 'notifications' | 'geolocation';

/**
 * The app names permissions as a phone does. Those that need no question in a browser are granted; what isn't
 * here is refused, such as the address book and the position while the page is closed.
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

/** The app wants to know at once what a browser tells later, so the answers are kept ready. */
export function followPermissions(): void {
  const features: Feature[] = ['microphone', 'camera', 'notifications', 'geolocation'];
  for (const name of features) {
    // Not every browser tells about every feature. Those are known once they were asked for.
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

/** A browser asks when the feature is used for the first time. */
const questions: Record<Feature, () => Promise<boolean>> = {
  microphone: () => tryMedia({ audio: true }),
  camera: () => tryMedia({ video: true }),
  notifications: async () => (await Notification.requestPermission()) === 'granted',
  geolocation: () =>
    new Promise((resolve) =>
      navigator.geolocation.getCurrentPosition(
        () => resolve(true),
        // A position that can't be found was allowed all the same.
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
