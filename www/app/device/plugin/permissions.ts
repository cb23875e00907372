import { LOG } from '../../core/log.ts';
import { reportException } from '../../core/namespace.ts';
import { zamPlugin } from './native.ts';

const named = (...names: string[]): readonly string[] => names.map((name) => `android.permission.${name}`);

const groups = {
  location: named('ACCESS_COARSE_LOCATION', 'ACCESS_FINE_LOCATION'),
  backgroundLocation: named('ACCESS_BACKGROUND_LOCATION'),
  camera: named('CAMERA'),
  contacts: named('READ_CONTACTS', 'WRITE_CONTACTS'),
  storage: named('READ_EXTERNAL_STORAGE', 'WRITE_EXTERNAL_STORAGE'),
  microphone: named('RECORD_AUDIO', 'READ_PHONE_STATE'),
  fullScreenNotices: named('USE_FULL_SCREEN_INTENT'),
};

/** The user may answer several questions in any order: each waits under the code that it was sent with. */
const waiting = new Map<number, (granted: boolean) => void>();
let nextCode = 800;

/** Called by the native part. What isn't a list of yeses is a refusal. */
export function permissionsCallback(code: number, results: unknown): void {
  const answer = waiting.get(code);
  waiting.delete(code);
  answer?.(Array.isArray(results) && results.length > 0 && results.every((result) => result === true));
}

/** Asks the user for what is not yet granted. A refusal gives false; it never rejects. */
async function requestPermissions(names: readonly string[]): Promise<boolean> {
  let isGranted = false;
  try {
    isGranted = hasPermissions(names) || (await askUser(names));
  } catch (error) {
    reportException(error);
  }
  if (!isGranted) LOG.d('androidPlugin', `User has rejected permissions for: ${names.join(', ')}`);
  return isGranted;
}

const askUser = (names: readonly string[]): Promise<boolean> =>
  new Promise((resolve) => {
    const code = nextCode++;
    waiting.set(code, resolve);
    zamPlugin().requestUserPermissions(names, code);
  });

const hasPermissions = (names: readonly string[]): boolean => zamPlugin().hasPermissions(names);

/** The names say little: `has…` asks the user too, except for the two about the location. */
export const permissions = {
  requestPermissions,
  requestPermission: (name: string): Promise<boolean> => requestPermissions([name]),
  hasPermissions,

  hasLocationPermissions: (): boolean => hasPermissions(groups.location),
  requestLocationPermissions: (): Promise<boolean> => requestPermissions(groups.location),
  hasBackgroundLocationPermission: (): boolean => hasPermissions(groups.backgroundLocation),
  requestBackgroundLocationPermission: (): Promise<boolean> => requestPermissions(groups.backgroundLocation),
  shouldShowRequestPermissionRationaleLocation: (): boolean =>
    zamPlugin().shouldShowRequestPermissionRationale(groups.backgroundLocation[0]!),

  hasMicPermission: (): Promise<boolean> => requestPermissions(groups.microphone),
  hasFullscreenPermission: (): Promise<boolean> => requestPermissions(groups.fullScreenNotices),
  hasCameraPermission: (): Promise<boolean> => requestPermissions(groups.camera),
  hasStoragePermissions: (): Promise<boolean> => requestPermissions(groups.storage),
  hasContactsPermission: (): Promise<boolean> => requestPermissions(groups.contacts),
};
