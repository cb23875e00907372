import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';
import { textAt } from '../../core/settings/lookup.ts';
import { alt } from '../../core/tracing/usage-metrics.ts';
import { pause } from '../../core/utils/waiting.ts';
import { CALL_UI } from '../ui/index.ts';
import { PSP } from '../../softphone/index.ts';
import { isSipPhone, type Destination } from '../../server/user/numbers/destination-record.ts';
import { updateDialablesBasedOnStatus } from '../dial/usable-phones.ts';
import { isKolbrekPbx } from '../../server/user/gates.ts';
import { USER } from '../../server/user/index.ts';
import { phoneIsInUse } from '../dial/native-phone.ts';
import { makePhoneCall } from '../dial/decision.ts';
import { addCallAction, removeCallAction } from '../model/actions.ts';
import type { CallV2 } from '../model/call.ts';
import { CALL_ACTION, HOLD_STATE } from '../model/constants.ts';
import { callOf, refuse, type MaybeCall, type MaybeSession } from './request.ts';
import { startCtiCall } from './starting.ts';

// A call moves between the phones of the user's personal ring group: the one that wants it dials a feature code.

/** The softphone of iOS needs this long to expect a call. */
const IOS_READY_MS = 250;

const isInRingGroup = (destination?: Destination) => Boolean(destination?.prgIndex);

export function getPrgDestinations(): Destination[] {
  return (USER.destinations ?? []).filter(isInRingGroup);
}

/** The phones to which the call can go now. */
export function getHandOffDestinations(given?: MaybeSession, call?: MaybeCall): Destination[] {
  const current = (given ?? call?.getFirstSession())?.destinations ?? [];
  if (!current.some(isInRingGroup)) return [];
  const members = getPrgDestinations();
  const ehdu = !phoneIsInUse();
  const softphone = ehdu && Boolean(PSP.isPSPReady() && !PSP.isActiveCall());
  const usable = updateDialablesBasedOnStatus(
    CALL_UI.filterDestsNative(members),
    { cti: true, softphone, ehdu },
    true,
  );
  return usable.filter((destination) => !current.includes(destination));
}

/** The call to move: the given one, or else the screens' primary one. Undefined when it can't be moved at all. */
function movable(session: MaybeSession, given: MaybeCall): CallV2 | undefined {
  const call = given ?? CALL_UI.getPrimaryCall()?.callV2;
  if (!call || !(session ?? call.getFirstSession())) return undefined;
  const isPlain = !call.hasLinkedCall() && !call.isConferenceCall && !call.hasAction(CALL_ACTION.CONSULT);
  return isPlain && call.holdState !== HOLD_STATE.LOCAL_HOLD ? call : undefined;
}

export function isHandOffAllowed(session?: MaybeSession, given?: MaybeCall): boolean {
  const call = movable(session, given);
  if (!call || isKolbrekPbx() || !call.getDestinations().some(isInRingGroup)) return false;
  return getHandOffDestinations(session, call).length > 0;
}

/** Whether the softphone can fetch the call from another phone. */
export function isCallTakeAllowed(session?: MaybeSession, given?: MaybeCall): boolean {
  const call = movable(session, given);
  const { account, activeSipPhoneDest: softphone } = USER;
  const hasCode = account.handoffFeatureCode && account.handoffFeatureCode.toLowerCase() !== 'unknown';
  if (!call || !hasCode || !softphone || PSP.isActiveCall()) return false;
  if (isKolbrekPbx()) return call.holdState !== HOLD_STATE.UNKNOWN_HOLD;
  return isInRingGroup(softphone) && call.getDestinations().some(isInRingGroup);
}

export async function handOffCtiCall(
  session: MaybeSession,
  given: MaybeCall,
  destination?: Destination,
): Promise<void> {
  kivo.logCheckpoint(alt.checkpoint.CTIHandoffInitiated);
  const [target, code] = [destination && targetOf(destination), USER.account.handoffFeatureCode];
  if (!target || !session || !code) return refuse('handOffCtiCall', session, 'no target or no feature code');
  const call = callOf(session, given);
  addCallAction(call, CALL_ACTION.HANDOFF);
  try {
    await startCtiCall(code, target);
  } catch (error) {
    // A stale mark would show a later transfer as a hand-off.
    removeCallAction(call, CALL_ACTION.HANDOFF);
    PSP.forgetCallback();
    throw error;
  }
}

function targetOf(destination: Destination): string | undefined {
  if (!build.browser && PSP.isPSPReady() && isSipPhone(destination)) {
    return textAt('accounts.name_of_account.pbx.sip_user_name');
  }
  return (destination.type === 'EHDU' && destination.prgDN) || destination.number;
}

export async function takeCtiCall(session: MaybeSession, given?: MaybeCall): Promise<void> {
  const call = callOf(session, given);
  if (!session || !call || !isCallTakeAllowed(session, call))
    return refuse('takeCtiCall', session, 'not allowed');
  if (isKolbrekPbx()) return dialToTake(call);
  PSP.awaitCallback();
  if (build.ios) await pause(IOS_READY_MS);
  await handOffCtiCall(session, call, USER.activeSipPhoneDest);
}

/**
 * Takes a call on a Kolbrek server: the softphone itself dials the feature code. A KOLBREK_Q770 wants the number of the
 * phone that has the call behind the code.
 */
async function dialToTake(call: CallV2): Promise<void> {
  const session = call.getFirstSession();
  const softphone = PSP.isPSPReady() && USER.getActiveSipPhoneDest();
  const from = USER.account.pbxType === 'KOLBREK_Q770' ? session?.latestEvent.THIS_DEVICE_NUM : '';
  if (!softphone || from === undefined)
    return refuse('takeCtiCall', session, 'no softphone or no device number');
  makePhoneCall(`${USER.account.handoffFeatureCode}${from}`, null, { preselected: softphone });
}
