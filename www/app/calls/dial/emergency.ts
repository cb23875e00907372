import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { IS_DESKTOP_CLIENT, isIpad } from '../../core/platform.ts';
import { get as getSetting } from '../../core/settings/lookup.ts';
import { isMinServer } from '../../core/utils/versions.ts';
import { NOTIFICATIONS } from '../../device/notices/index.ts';
import { RAYBAUM } from '../../e911/index.ts';
import { locationReference } from '../../e911/reference.ts';
import { isRayBaumActivated } from '../../server/user/gates.ts';
import { USER } from '../../server/user/index.ts';
import { TAG, type Dialable, type DialOptions } from './constants.ts';
import { dialNative } from './native-phone.ts';
import { PSP_PLUGIN } from '../../softphone/native/plugin.ts';

const BUILT_IN = ['000', '110', '112', '118', '119', '911', '999', '08450928081'];
/** These read the user's location back to them. */
const LOCATION_TESTS = ['933', '9933'];
const AUDITED_SINCE = '9.4.1.7';

/** The administrator's list replaces the built-in one whole. */
function emergencyNumbers(): readonly string[] {
  const configured: unknown = getSetting('general.emergency_numbers');
  if (Array.isArray(configured) && configured.length) return configured.map(String);
  return isRayBaumActivated() ? [...BUILT_IN, ...LOCATION_TESTS] : BUILT_IN;
}

export function isEmergencyNumber(number: string): boolean {
  return emergencyNumbers().includes(number.replaceAll('-', ''));
}

/** Whether the phone's own dialler takes this call: it needs no softphone, no microphone and no server. */
export function isNativeEmergencyCall(number: string): boolean {
  if (IS_DESKTOP_CLIENT || isIpad() || !isEmergencyNumber(number)) return false;
  return PSP_PLUGIN.canMakeNativeEmergencyCalls();
}

export function dialEmergencyNatively(number: string): void {
  LOG.e(TAG, 'makePhoneCall() this is an emergency call!');
  // Nothing that may fail stands before the call.
  dialNative(number);
  if (USER.raybaumScriptLoaded().state === 'fulfilled') audit();
}

/** The softphone sends the user's location with the call. */
export function prepareEmergencyCall(options: DialOptions): void {
  LOG.e(TAG, 'makePhoneCall() this is an emergency call!');
  LOG.w(TAG, 'makePhoneCall() no native dialer available for the emergency call - executing it via SIP');
  options.geolocation = locationReference();
  options.geolocationOrgId = USER.account.heldOrdId;
}

/** Records the call, and tells the user which location the helpers get. */
export function followEmergencyCall(number: string, { type }: Dialable): void {
  if (!isRayBaumActivated()) return;
  if (type === 'SoftPhone') audit();
  if (!emergencyNumbers().includes(number) || !getSetting('notify.locationChange')) return;
  const { EmergencyCallMsg, LocationOnEmergencyCall, NoLocationOnEmergencyCall } = Locale.S;
  const location = RAYBAUM.getLocationDetails();
  const where = location ? `${LocationOnEmergencyCall} ${location}` : NoLocationOnEmergencyCall;
  NOTIFICATIONS.notifyNetworkAddressChange(EmergencyCallMsg + where);
}

function audit(): void {
  if (isMinServer(AUDITED_SINCE)) RAYBAUM.raybaumAuditLog(RAYBAUM.eventTypeObj.emergency);
}
