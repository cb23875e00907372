import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { textAt } from '../../core/settings/lookup.ts';
import { alt } from '../../core/tracing/usage-metrics.ts';
import { pause } from '../../core/utils/waiting.ts';
import { CALLTHROUGH_HANDLER } from './callthrough.ts';
import { PSP } from '../../softphone/index.ts';
import { WSP } from '../../server/socket/index.ts';
import { isCallthroughDestination } from '../../server/user/numbers/callthrough.ts';
import { isSameId, isSipPhone } from '../../server/user/numbers/destination-record.ts';
import { oneNumberServiceActive } from '../../server/user/gates.ts';
import { USER } from '../../server/user/index.ts';
import { DialogUtils } from '../../widgets/dialogs/dialog-utils.ts';
import { deviceIdOf, startCtiCall } from '../control/starting.ts';
import { dialStringForLog } from '../../core/text/dialled.ts';
import { isNumberMatch } from '../model/number-match.ts';
import { setCallthroughCallParams } from '../model/pending-dials.ts';
import { removePendingProperty } from '../model/pending-properties.ts';
import { DTMF_SEQUENCE_PLAYER } from '../sound/dtmf-player.ts';
import { awaitCallthrough } from './callthrough-wait.ts';
import { closeChooser, dialWithDialog } from './chooser.ts';
import { NO_CHOICE, NO_ZAM, TAG, type Dialable } from './constants.ts';
import { cleanDialString, getDialParams, splitDialString, type Callee } from './dialer.ts';
import { findCandidates } from './device-choice.ts';
import { followCallElsewhere, isEmergencyForDialler, isEmergencyNumber, numberToDial } from './emergency.ts';
import { dialNative } from './native-phone.ts';
import { MEET_MODEL } from '../../meet/channel-meets/index.ts';

const OFFICE = 'accounts.name_of_account.zam';
/** Between the office's number and an extension, unless the administrator says otherwise. */
const USUAL_PAUSES = 2;

/** So long a call waits for the softphone's next socket, in ms: the time of two tries. */
const RETURN_TIME = 5000;

/** A call that waits for the softphone, and until when. */
interface Wait {
  isForHelp: boolean;
  end: number;
}

let waiting: Wait | undefined;
/** The number that was last dialled for help, until this device calls it. */
let lastForHelp = '';
let dismissDialling: (() => void) | undefined;

/** Places the call on the road that the phone takes: its own dialler, the softphone, through the office, or the server. */
export async function makeCallWith(
  number: string,
  contact: Callee,
  dialable: Dialable,
  type?: number,
): Promise<void> {
  LOG.i(TAG, () => `makeCallWith(${dialStringForLog(number)}) ${LOG.stringifyRedacted(dialable)}`);
  const callsThrough = isCallthroughDestination(dialable);
  const isRemote =
    dialable.type === 'EHDU' || (oneNumberServiceActive() && dialable.deviceType === 'RemoteExtension');
  if (isRemote && !callsThrough) {
    DialogUtils.autoDismissToast(Locale.S.BrantlowWait);
    kivo.logCheckpoint(alt.checkpoint.DialledBrantlow);
  }
  const isForHelp = isEmergencyNumber(number);
  if (isForHelp) lastForHelp = number;
  const phone = await phoneInTime(dialable, number, contact);
  // What was meant for this call is for no other.
  if (!phone) return void removePendingProperty(null, splitDialString(number)[0]);
  if (phone !== dialable) return makeCallWith(number, contact, phone, type);
  const isHere = dialable.id === NO_ZAM || isOwnSoftphone(dialable);
  if (isForHelp && isHere) lastForHelp = '';
  if (isHere && dialable.id !== NO_ZAM) return dialFromSoftphone(number, type);
  followCallElsewhere(number);
  if (dialable.id === NO_ZAM) return dialNative(numberForDialler(number));
  if (!MEET_MODEL.isMeetCall()) dismissDialling = DialogUtils.autoDismissToast(Locale.S.PSPDialing);
  if (callsThrough) return callThrough(number, contact, dialable);
  // The request has told the user of its failure.
  await startCtiCall(
    number,
    sourceOf(dialable),
    contact,
    deviceIdOf(dialable),
    // Where it can't, the server gets its time.
    isForHelp && PSP.isPSPReady() ? () => standIn(type) : undefined,
  ).catch(cancelCtiDialingToast);
}

/**
 * Whether the softphone, which needs no server, calls for help in its place. Who has dialled again and again gets one
 * call, to the last number.
 */
function standIn(type?: number): boolean {
  const wanted = lastForHelp;
  const isCalling = Object.values(PSP.allCalls).some(
    ({ displayNumber }) =>
      isEmergencyNumber(displayNumber) && isNumberMatch(splitDialString(wanted)[0], displayNumber),
  );
  if (!wanted || isCalling) return true;
  if (!PSP.isPSPReady()) return false;
  lastForHelp = '';
  // Who has pressed again may still be asked with which phone.
  closeChooser();
  void dialFromSoftphone(wanted, type);
  return true;
}

/**
 * The phone that places the call: the wanted one, or for help another when the softphone stays away. None if the call
 * isn't wanted any more. Who dials again meanwhile wants the last call only, and it waits no longer than the first would.
 */
async function phoneInTime(wanted: Dialable, number: string, contact: Callee): Promise<Dialable | undefined> {
  const isForHelp = isEmergencyNumber(number);
  const mustYield = waiting?.isForHelp && !isForHelp;
  const own = USER.getActiveSipPhoneDest();
  if (!isSipPhone(wanted) || (own && !isSameId(own.id, wanted.id))) {
    if (!mustYield) waiting = undefined;
    return wanted;
  }
  if (mustYield) {
    DialogUtils.autoDismissToast(Locale.S.NoMultipleCalls);
    return undefined;
  }
  const call = { isForHelp, end: waiting?.end ?? performance.now() + RETURN_TIME };
  waiting = call;
  await awaitSoftphone(call);
  const isAway = isForHelp && own && !PSP.isPSPReady();
  const phone = isAway ? await phoneInstead(wanted, number, contact, call).catch(() => wanted) : wanted;
  if (waiting !== call) return undefined;
  waiting = undefined;
  return phone;
}

/**
 * Mostly a lost socket is replaced at once. The call server would first ring the user's own phone: this one, which
 * can't ring yet. Nor does it know where the user is.
 */
async function awaitSoftphone(call: Wait): Promise<void> {
  const { PSP_Offline, PSP_RegistrationLost, PSP_SlotConfigured, PSP_RegisteringSlot } = PSP;
  const returning: number[] = [PSP_Offline, PSP_RegistrationLost, PSP_SlotConfigured, PSP_RegisteringSlot];
  const isReturning = () => returning.includes(PSP.getStackState());
  if (!isReturning()) return;
  const dismiss = DialogUtils.extendedDismissToast(Locale.S.PSPDialing, null, RETURN_TIME);
  while (isReturning() && waiting === call && performance.now() < call.end) await pause(20);
  dismiss();
}

/**
 * The softphone stays out of reach, and the call server would ring it. Which other phone is at hand only the user knows.
 * None if they cancel. When the softphone returns first, it takes the call.
 */
async function phoneInstead(softphone: Dialable, number: string, contact: Callee, call: Wait) {
  const others = (await findCandidates()).filter(({ clSoftphoneActive }) => !clSoftphoneActive);
  if (waiting !== call) return undefined;
  let isAsking = true;
  const choice = dialWithDialog(others, { enableHotkeys: true }, number, contact)
    .catch((reason: unknown) => (reason === NO_CHOICE.NONE_AVAILABLE ? softphone : undefined))
    .finally(() => (isAsking = false));
  while (isAsking && waiting === call && !PSP.isPSPReady()) await pause(20);
  if (!isAsking) return choice;
  closeChooser();
  return softphone;
}

async function dialFromSoftphone(number: string, type?: number): Promise<void> {
  // The softphone can pause, but not wait.
  const transformed = await numberToDial(cleanDialString(number, true).replaceAll(';', ','));
  makePspCall(transformed, type);
}

export function cancelCtiDialingToast(): void {
  dismissDialling?.();
  dismissDialling = undefined;
}

/** From outside, an extension is reached by way of the office's number. */
function numberForDialler(dialString: string): string {
  const cleaned = dialString.replace(/[^\d+,#*;]/g, '');
  const [number] = splitDialString(cleaned);
  const office = textAt(`${OFFICE}.office_number`);
  const isExtension = number.length <= Number(USER.account.extensionLength) && !isEmergencyForDialler(number);
  if (!isExtension || !office) return cleaned;
  const pauses = parseInt(textAt(`${OFFICE}.office_number_pause`), 10);
  return office + ','.repeat(pauses >= 0 ? pauses : USUAL_PAUSES) + cleaned;
}

function isOwnSoftphone(dialable: Dialable): boolean {
  if (!PSP.supported() || !isSipPhone(dialable) || !PSP.isPSPReady()) return false;
  return [dialable.number, dialable.sipUserName].some((name) => name && PSP.isCalledDNMatchesPSP(name));
}

export function makePspCall(dialString: string, type?: number): void {
  LOG.i(TAG, `makePspCall(${dialStringForLog(dialString)}, ${type})`);
  // Digits of an earlier dial that never became a call aren't meant for this one.
  if (DTMF_SEQUENCE_PLAYER.getDtmfSequence()) DTMF_SEQUENCE_PLAYER.stopDtmfSequence();
  if (PSP.supported()) PSP.makeCall(dialString, type);
  const [number, digits] = splitDialString(dialString);
  if (digits && (build.win10 || PSP.isUsingWebPSP())) DTMF_SEQUENCE_PLAYER.setDtmfSequence(digits, number);
}

async function callThrough(number: string, contact: Callee, dialable: Dialable): Promise<void> {
  const params = await getDialParams(number, contact, true);
  // The base number has lost its "+" where digits follow it.
  const [wanted] = splitDialString(params.transformedNumber);
  const request = CALLTHROUGH_HANDLER.generateCallthroughRequest(wanted, dialable);
  if (!request) return;
  awaitCallthrough();
  setCallthroughCallParams(params);
  WSP.sendCallthroughRequest(request);
}

/** The number under which the server controls the phone. */
function sourceOf({ type, deviceType, prgDN, destinationNumber, number }: Dialable): string {
  if (type === 'EHDU') return prgDN ?? '';
  const isListedRemote = deviceType === 'RemoteExtension' && USER.fetchTerminalData().remoteExtensionList;
  return (isListedRemote ? destinationNumber : number) ?? '';
}
