import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { slots } from '../../core/slots.ts';
import type { AllowedCalls } from '../ui/new-call.ts';
import { CALL_UI } from '../ui/index.ts';
import { USER } from '../../server/user/index.ts';
import { DialogUtils } from '../../widgets/dialogs/dialog-utils.ts';
import { dialStringForLog } from '../../core/text/dialled.ts';
import { isBusy, releaseBusyLock, takeBusyLock } from './busy-lock.ts';
import { dialWithDialog, showNoDevices } from './chooser.ts';
import { NO_CHOICE, TAG, type Dialable, type DialOptions } from './constants.ts';
import { isClientInConsultState, selectForTransfer } from './consult-selection.ts';
import { getDialableForCall } from './device-choice.ts';
import { getDialableFrom } from './dialables.ts';
import { splitDialString, type Callee } from './dialer.ts';
import { dialEmergencyNatively, isEmergencyNumber, isNativeEmergencyCall } from './emergency.ts';
import { makeCallWith } from './roads.ts';
import { softphoneTrouble } from './softphone-trouble.ts';

/** The same number again within this time is a double press. */
const REPEAT_MS = 1000;

interface Dial {
  number: string;
  contact: Callee;
  options: DialOptions;
}

let last = { number: '', time: 0 };

/** Every dial of the app goes through here. A "p" in the number is a pause. */
export function makePhoneCall(
  dialString: string | null | undefined,
  contact?: Callee,
  options?: DialOptions,
): void {
  const number = (dialString ?? '').replaceAll('p', ',');
  if (!/\d/.test(splitDialString(number)[0])) return LOG.e(TAG, 'makePhoneCall() called with no number!');
  if (isNativeEmergencyCall(number)) return isRepeat(number) ? undefined : dialEmergencyNatively(number);
  // A call for help waits for no other dial.
  if (isBusy() && !isEmergencyNumber(number)) return LOG.e(TAG, 'makePhoneCall() is busy with another dial');
  releaseBusyLock();
  const release = takeBusyLock();
  decide({ number, contact, options: { ...options, enableHotkeys: true } }, release)
    .catch((error: unknown) => LOG.e(TAG, `makePhoneCall() failed: ${error}`))
    .finally(release);
}

async function decide(dial: Dial, release: () => void): Promise<void> {
  const { number, contact, options } = dial;
  const isForHelp = isEmergencyNumber(number);
  const needsAnswer = (build.android || build.osx) && !isForHelp;
  if (needsAnswer && (await slots.PLATFORM_PLUGIN?.hasMicPermission()) === false) {
    return void DialogUtils.showToast(Locale.S.MicPermMsg, Locale.S.PermError);
  }
  if (isRepeat(number)) return;
  LOG.i(
    TAG,
    `makePhoneCall(${dialStringForLog(number)}) prompt: ${options.forcePrompt}, type: ${options.type}`,
  );
  placeWindow(options);
  if (isForHelp) {
    LOG.e(TAG, 'makePhoneCall() this is an emergency call!');
    LOG.w(TAG, 'makePhoneCall() no native dialer available for the emergency call - executing it via SIP');
    release();
  }

  const allowed: AllowedCalls = {};
  if (!CALL_UI.isNewCallAllowed(allowed, isForHelp) && !isForHelp) return;
  if (CALL_UI.isFeaturePending()) {
    if (!isForHelp || CALL_UI.isConsultationPending())
      return void CALL_UI.doExecutePendingFeature(number, contact);
    // The user wants help, and may have forgotten the call that was to be passed on.
    CALL_UI.doCancelPendingFeature();
  }
  if (isClientInConsultState() && !isForHelp) return selectForTransfer(number, contact);
  const dialable = await choosePhone(dial, allowed);
  if (dialable) await place(dial, dialable);
}

function isRepeat(number: string): boolean {
  const time = Date.now();
  if (number === last.number && time - last.time < REPEAT_MS) {
    LOG.w(TAG, 'makePhoneCall() the same number was dialled just now');
    return true;
  }
  last = { number, time };
  return false;
}

/** Another program that starts a call on Windows may want the app to stay where it is, or to get out of the way. */
function placeWindow({ suppressforeground: wish }: DialOptions): void {
  const staysBack = build.win10 && (wish === 'back' || wish === 'default');
  if (build.win10) kivo.suppressForegroundOnEndCall = staysBack;
  if (staysBack && wish === 'back') slots.PLATFORM_PLUGIN?.hideMainWindow();
  if (!staysBack && !USER.isTelephonyOnlyMode()) slots.PLATFORM_PLUGIN?.foregroundApp();
}

/** Without one, the user has been told why. */
async function choosePhone(dial: Dial, allowed: AllowedCalls): Promise<Dialable | undefined> {
  const { number, contact, options } = dial;
  const ask = (candidates: readonly Dialable[]) => dialWithDialog(candidates, options, number, contact);
  try {
    return (await getDialableForCall(allowed, options, ask)) as Dialable;
  } catch (reason) {
    const isStuck = reason === NO_CHOICE.NONE_AVAILABLE && isEmergencyNumber(number);
    const phone = isStuck ? await anyPhone() : undefined;
    if (!phone) explain(reason, allowed, options);
    return phone;
  }
}

/** For help, whatever else the phones are busy with. */
async function anyPhone(): Promise<Dialable | undefined> {
  const phones = await getDialableFrom(true);
  return USER.getActiveSipPhoneDest() ?? phones.find((phone) => !softphoneTrouble(phone)?.isUseless);
}

function explain(reason: unknown, { destsFiltered }: AllowedCalls, options: DialOptions): void {
  const { NoMultipleCalls, NoDialingDevices, UnknownFail, CallError } = Locale.S;
  if (reason === NO_CHOICE.CONSULTED) return;
  if (reason === NO_CHOICE.CANCELLED)
    return LOG.i(TAG, 'Start phone call failed with reason: User cancelled');
  if (reason === NO_CHOICE.NONE_AVAILABLE) {
    LOG.w(TAG, `Start phone call failed with reason: ${destsFiltered ? NoMultipleCalls : NoDialingDevices}`);
    return destsFiltered ? void DialogUtils.autoDismissToast(NoMultipleCalls) : showNoDevices(options);
  }
  LOG.e(TAG, `Start phone call failed with unknown reason: ${reason}`);
  DialogUtils.showToast(UnknownFail, CallError, options);
}

function place({ number, contact, options }: Dial, dialable: Dialable): Promise<void> {
  LOG.i(TAG, 'Initiated call');
  const placed = makeCallWith(number, contact, dialable, options.type);
  options.onCallMade?.();
  return placed;
}
