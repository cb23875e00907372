import type { HttpFailure, ServerError } from '../../server/errors.ts';
import { SERVICES } from '../../server/services/index.ts';
import { USER } from '../../server/user/index.ts';
import { getDialParams, sharedIdOf, type Callee } from '../dial/dialer.ts';
import { removeCallAction } from '../model/actions.ts';
import { aggregate } from '../model/call-states.ts';
import type { CallV2 } from '../model/call.ts';
import { CALL_ACTION, CALL_FEATURES, CALL_STATE } from '../model/constants.ts';
import type { CtiSession } from '../model/cti-session.ts';
import { broadcastCallEvent } from '../model/events.ts';
import { linkedCall, unlink } from '../model/consultation-pair.ts';
import { clearCallSessions } from '../model/removal.ts';
import { retrieveCtiCall } from './hold.ts';
import { callOf, referenceOf, refuse, REPORT_MS, send } from './request.ts';
import type { MaybeCall, MaybeSession } from './request.ts';

const { CLEAR, CANCEL_CONSULTATION, RETRIEVE } = CALL_FEATURES;

/** Ends a call. It is shown as ending at once, and comes back when the server refuses or lets it go on. */
export async function endCtiCall(session: MaybeSession, given?: MaybeCall): Promise<void> {
  const [reference, call] = [referenceOf(session), callOf(session, given)];
  if (!session || !reference) return refuse('endCtiCall', session);
  if (!call) return void (await send('Clear', reference));

  const wasEnding = call.state === CALL_STATE.TERMINATING;
  call.state = CALL_STATE.TERMINATING;
  const mustRetrieve =
    !session.isFeatureAllowed(CLEAR | CANCEL_CONSULTATION) && session.isFeatureAllowed(RETRIEVE);
  const clearIfUnknown = (error?: ServerError<HttpFailure>) => {
    if (error?.data?.status === 404) clearCallSessions(call, session);
    throw error;
  };
  // The call is ended when the server reports it retrieved (`onCallRetrieved`).
  if (mustRetrieve && !wasEnding)
    return awaitEnd(call, session, retrieveCtiCall(session, call).catch(clearIfUnknown));

  const source = isConsulted(call) ? linkedCall(call) : undefined;
  const onlyClears = session.isFeatureAllowed(CLEAR) && !session.isFeatureAllowed(CANCEL_CONSULTATION);
  // "Consulation" is the server's own spelling.
  const feature = isConsulted(call) && !onlyClears ? 'CancelConsulationCall' : 'Clear';
  const restore = source && freeSource(source);
  broadcastCallEvent('callStateChanged', call, { sessionId: session.sessionId });
  await awaitEnd(call, session, send(feature, reference).catch(clearIfUnknown), restore);
}

async function awaitEnd(
  call: CallV2,
  session: CtiSession,
  request: Promise<unknown>,
  restore?: () => void,
): Promise<void> {
  try {
    await request;
    showAgainLater(call, session, restore);
  } catch (error) {
    showAgain(call, session, restore);
    throw error;
  }
}

/**
 * Shows a call that was to end, if it goes on: the server has refused, doesn't do what it has agreed to, or another phone
 * has the call by now. One that only rings on elsewhere stays declined.
 */
function showAgain(call: CallV2, session?: CtiSession, restore?: () => void): void {
  const goesOn = call.getSessions().some((each) => each === session || each.state === CALL_STATE.ACTIVE);
  if (call.state !== CALL_STATE.TERMINATING || !goesOn) return;
  if (call.consultLink) restore?.();
  call.endedHere = false;
  removeCallAction(call, CALL_ACTION.END_CALL);
  if (aggregate(call, true))
    broadcastCallEvent('callStateChanged', call, { sessionId: call.getFirstSession()?.sessionId });
}

export function showAgainLater(...call: Parameters<typeof showAgain>): void {
  setTimeout(showAgain, REPORT_MS, ...call);
}

function isConsulted(call: CallV2): boolean {
  const { consultLink, conferenceMaster, isConferenceCall } = call;
  return (
    Boolean(consultLink) && !call.hasAction(CALL_ACTION.CONSULT) && !conferenceMaster && !isConferenceCall
  );
}

/** Frees a call from its consultation. The result undoes that: after a refusal the consultation goes on. */
function freeSource(source: CallV2): () => void {
  const { consultLink, isAltConsult, action } = source;
  const { consultType } = source.props;
  unlink(source);
  return () => {
    Object.assign(source, { consultLink, isAltConsult });
    source.action |= action & (CALL_ACTION.CONSULT | CALL_ACTION.BLIND_TRANSFER);
    source.props.consultType = consultType;
  };
}

/** Sends the caller to the mailbox. Without a mailbox the call is ended. */
export function deflectCtiCallToVM(session: MaybeSession, contact?: Callee): Promise<void> {
  const tmbox = USER.account.voiceMailNumber || USER.account.voiceMailDID;
  if (!tmbox) return endCtiCall(session);
  // Here the server expects the contact's id as `destcontactID`; beside a number, as `destContactID`.
  return deflect(session, { tmbox, destcontactID: sharedIdOf(contact) ?? undefined });
}

export function deflectCtiCall(session: MaybeSession, dialString: string, contact?: Callee): Promise<void> {
  const { number, contactId } = getDialParams(dialString, contact);
  if (!number) return refuse('deflectCtiCall', session, 'no number');
  return deflect(session, { newDestination: number, destContactID: contactId ?? undefined }, number);
}

async function deflect(session: MaybeSession, data: object, callerLine?: string): Promise<void> {
  const [reference, call] = [referenceOf(session), callOf(session)];
  if (!session || !reference) return refuse('deflectCtiCall', session);
  const request = SERVICES.transferWebCall('Deflect', ...reference, data, callerLine);
  if (!call) return void (await request);
  call.state = CALL_STATE.TERMINATING;
  broadcastCallEvent('callStateChanged', call, { sessionId: session.sessionId });
  await awaitEnd(call, session, request);
}
