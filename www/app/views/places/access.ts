import { build } from '../../core/build.ts';
import { Locale, type TextKey } from '../../core/locale.ts';
import { slots } from '../../core/slots.ts';
import { LOCATIONS } from '../../presence/places/index.ts';
import { showToast } from '../../widgets/dialogs/ok-dialogs.ts';

export function tellMissing(what: TextKey): void {
  showToast(Locale.S[what], Locale.S.LocationServices);
}

/** Whether places can be watched. The user hears what is missing. Undefined while Android is still asking them. */
export async function testAccess(mayAsk: boolean): Promise<boolean | undefined> {
  const plugin = slots.PLATFORM_PLUGIN!;
  if (build.android && plugin.isAndroid10OrAbove()) return testBackgroundAccess(mayAsk);
  const isGranted = await (mayAsk ? LOCATIONS.requestPermissions(true) : LOCATIONS.checkLocationAccess());
  const isOff = build.android ? !(await plugin.isLocationEnabled()) : !isGranted;
  if (isOff) tellMissing('LocServiceNotEnabled');
  return isGranted;
}

async function testBackgroundAccess(mayAsk: boolean): Promise<boolean | undefined> {
  const plugin = slots.PLATFORM_PLUGIN!;
  if (LOCATIONS.isAndroidInPermissionFlow()) return undefined;
  if (!(await plugin.isLocationEnabled())) {
    tellMissing('EnableLocationServices');
    return false;
  }
  const isGranted = await (mayAsk
    ? LOCATIONS.requestPermissionsAnd10and11(true)
    : LOCATIONS.checkBackgroundLocationAccess());
  if (!plugin.hasLocationPermissions()) tellMissing('LegacyLocationPermissionWasDenied');
  else if (!plugin.hasBackgroundLocationPermission()) tellMissing('BackgroundPermissionWasDenied');
  return isGranted;
}
