import { build } from '../../core/build.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { slots } from '../../core/slots.ts';
import { InfoDialog } from '../../widgets/dialogs/dialogs.ts';

/** How the last question ended. */
let wasGranted: boolean | undefined;
/** The request in progress. Concurrent callers share it, so that the user is asked only once. */
let running: Promise<boolean> | undefined;
/** Android's permission page sends the app to the background and back. */
let isInAndroidFlow = false;
let servicesWereOff = false;

const plugin = () => slots.PLATFORM_PLUGIN!;

/** Whether the device may and can tell where it is. Unless forced, the user is asked once in a run. */
export async function requestPermissions(force = false): Promise<boolean> {
  if (!force && !running && wasGranted !== undefined) return wasGranted;
  running ??= runFlow().finally(() => {
    running = undefined;
    isInAndroidFlow = false;
  });
  return running;
}

async function runFlow(): Promise<boolean> {
  wasGranted = (await askUser()) && (await areServicesOn());
  LOG.i('locationsModel', `Location access: ${wasGranted}`);
  return wasGranted;
}

async function askUser(): Promise<boolean> {
  if (!build.android) return true;
  if (!(await plugin().requestLocationPermissions())) return false;
  if (!plugin().isAndroid10OrAbove() || plugin().hasBackgroundLocationPermission()) return true;
  const { BackgroundLocationTitle, BackgroundLocationRationale } = Locale.S;
  const agrees = await new Promise((resolve) => {
    new InfoDialog(BackgroundLocationTitle, BackgroundLocationRationale, resolve);
  });
  return agrees === true && plugin().requestBackgroundLocationPermission();
}

async function areServicesOn(): Promise<boolean> {
  return Boolean((globalThis as { pelorin?: unknown }).pelorin) || plugin().isLocationEnabled();
}

export function requestPermissionsAnd10and11(force = false): Promise<boolean> {
  const answer = requestPermissions(force);
  isInAndroidFlow = running !== undefined;
  return answer;
}

export function isAndroidInPermissionFlow(): boolean {
  return isInAndroidFlow;
}

/** Like `requestPermissions`, but without asking the user. */
export async function checkLocationAccess(): Promise<boolean> {
  return (!build.android || plugin().hasLocationPermissions()) && areServicesOn();
}

export async function checkBackgroundLocationAccess(): Promise<boolean> {
  return (!build.android || plugin().hasBackgroundLocationPermission()) && checkLocationAccess();
}

/** A web view that has found the services off gets no position until the app starts again. */
export function setLocationServiceWereDisabled(): void {
  servicesWereOff = true;
}

export function getLocationServicesWereDisabled(): boolean {
  return servicesWereOff;
}
