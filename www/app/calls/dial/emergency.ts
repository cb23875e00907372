import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { tryCall } from '../../core/namespace.ts';
import { IS_DESKTOP_CLIENT, isIpad } from '../../core/platform.ts';
import { get as getSetting } from '../../core/settings/lookup.ts';
import { isMinServer } from '../../core/utils/versions.ts';
import { NOTIFICATIONS } from '../../device/notices/index.ts';
import { RAYBAUM } from '../../e911/index.ts';
import { locationReference } from '../../e911/reference.ts';
import { isRayBaumActivated } from '../../server/user/gates.ts';
import { USER } from '../../server/user/index.ts';
import { TAG } from './constants.ts';
import { cleanDialString, quickTransformNumber, splitDialString, transformNumber } from './dialer.ts';
import { dialNative } from './native-phone.ts';
import { heldRules, transformDialedDigits, type DialRule } from './rules.ts';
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

/**
 * Whether help would answer, however the number is written: what counts is what will be dialled, with and without the
 * call server's rules.
 */
export function isEmergencyNumber(
  dialString: string,
  rules: readonly DialRule[] | undefined = heldRules(),
): boolean {
  const byRules = (text: string) => bare(transformDialedDigits(cleanDialString(text), rules, true));
  const numbers = emergencyNumbers();
  const known = [...numbers.map(bare), ...numbers.map(byRules)];
  const [number] = splitDialString(dialString);
  return [bare(number), byRules(number)].some((dialled) => dialled !== '' && known.includes(dialled));
}

/** As the call server wants it. A call for help doesn't wait for rules that haven't come yet. */
export async function numberToDial(dialString: string): Promise<string> {
  return isEmergencyNumber(dialString) ? quickTransformNumber(dialString) : transformNumber(dialString);
}

const bare = (number: string): string => number.replace(/[^\d+*#]/g, '');

/** Whether the phone's own dialler takes this call: it needs no softphone, no microphone and no server. */
export function isNativeEmergencyCall(number: string): boolean {
  if (IS_DESKTOP_CLIENT || isIpad() || !isEmergencyForDialler(number)) return false;
  return PSP_PLUGIN.canMakeNativeEmergencyCalls();
}

/** The phone's own dialler knows none of the call server's rules. */
export function isEmergencyForDialler(number: string): boolean {
  return isEmergencyNumber(number, []);
}

export function dialEmergencyNatively(dialString: string): void {
  LOG.e(TAG, 'makePhoneCall() this is an emergency call!');
  const [number] = splitDialString(dialString);
  // Nothing that may fail stands before the call.
  dialNative(number.replace(/[^\d+*#-]/g, ''));
  if (USER.raybaumScriptLoaded().state === 'fulfilled') audit();
}

/** What an emergency call tells of the caller. */
interface Whereabouts {
  geolocation: string | undefined;
  geolocationOrgId: string | undefined;
}

/**
 * Each softphone asks here before it calls a number. For an ordinary one there is nothing. For help there is the
 * question where the user is, to be asked whenever the call's request is written: the answer is that of the moment,
 * and the user reads the same.
 */
export function emergencyCallTo(number: string): (() => Whereabouts) | undefined {
  if (!isEmergencyNumber(number)) return undefined;
  let told: string | null | undefined;
  return () => {
    const place = RAYBAUM.getLocationDetails();
    if (place !== told) tryCall(follow, place);
    told = place;
    return { geolocation: locationReference() || undefined, geolocationOrgId: USER.account.heldOrdId };
  };
}

function follow(place: string | null): void {
  if (!isRayBaumActivated()) return;
  audit();
  tellUser(place);
}

/** Another phone places this call, and knows nothing of the user's location. */
export function followCallElsewhere(number: string): void {
  if (isRayBaumActivated() && isEmergencyNumber(number)) tellUser(null);
}

function tellUser(place: string | null): void {
  if (!getSetting('notify.locationChange')) return;
  const { EmergencyCallMsg, LocationOnEmergencyCall, NoLocationOnEmergencyCall } = Locale.S;
  const where = place ? `${LocationOnEmergencyCall} ${place}` : NoLocationOnEmergencyCall;
  NOTIFICATIONS.notifyNetworkAddressChange(EmergencyCallMsg + where);
}

function audit(): void {
  if (isMinServer(AUDITED_SINCE)) RAYBAUM.raybaumAuditLog(RAYBAUM.eventTypeObj.emergency);
}
