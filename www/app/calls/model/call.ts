import { Locale } from '../../core/locale.ts';
import { isUnpublished } from '../../core/text/unpublished-numbers.ts';
import type { Destination } from '../../server/user/numbers/destination-record.ts';
import type { ContactLite } from '../../store/contacts/types.ts';
import { isEmergencyNumber } from '../dial/emergency.ts';
import * as destinations from './call-destinations.ts';
import { aggregateCallStates, getCtiCallStates, type States } from './call-states.ts';
import { updateContacts } from './call-contact.ts';
import { updateCtiCall, updatePspCall } from './call-updates.ts';
import type { CtiChange, PspChange } from './call-updates.ts';
import type { CtiCallerInfo } from './caller-info.ts';
import { CALL_ACTION, CALL_DIRECTION, CALL_PUBLISH_STATE, CALL_STATE, HOLD_STATE } from './constants.ts';
import type { CallDirection, CallState, HoldState, PublishState } from './constants.ts';
import type { CtiCallEvent } from './cti-event.ts';
import type { CtiSession } from './cti-session.ts';
import type { PspCall } from './psp-call.ts';
import type { Timer } from './state.ts';

/** One of the others in a conference. */
export interface ConfParticipant {
  displayLabel: string;
  displayNumber: string;
  contact: ContactLite | null;
  /** The name as the server sent it. */
  srcLabel: string;
}

/** What other models attach to a call. */
interface CallProps {
  /** How a consultation is to end. */
  consultType?: string;
  /** The user listens in on an agent. */
  silentMonitor?: boolean;
  [name: string]: unknown;
}

/** Sessions by their ids, in the order in which they came. `_length` is hidden from `Object.values`. */
type Sessions = Record<string, CtiSession> & { readonly _length: number };

function noSessions(): Sessions {
  const sessions = Object.create(null);
  return Object.defineProperty(sessions, '_length', { get: () => Object.keys(sessions).length });
}

/**
 * One call as the user sees it: its legs on the phones that the server reports, and the softphone's own call. Either
 * can be reported first, and makes the record (`find-call.ts`). It stays the same object until its last part has gone,
 * unless a merge makes one record of two; the merge's event says which has ended.
 *
 * Whoever changes a call announces it with `broadcastCallEvent`, once for each of the server's events. The lists are
 * `call-list.ts`'s to change, requests to the server are in `calls/control/`, and `calls/ui/` decides what is shown.
 */
export class CallV2 {
  /** The part that the ids of all its sessions share. Empty without a session. */
  ctiCallId = '';
  /** The softphone's id for it. 0 without a softphone part. */
  pspCallId = 0;
  readonly sessions = noSessions();
  /** The id of the session that leads, where that isn't simply the first. */
  firstSession: string | null = null;
  pspCall: PspCall | null = null;

  state: CallState = CALL_STATE.CONNECTING;
  holdState: HoldState = HOLD_STATE.NO_HOLD;
  /** Bits of `CALL_ACTION`. */
  action = 0;
  direction: CallDirection = CALL_DIRECTION.UNKNOWN;
  readonly timeInit = Date.now();
  /** The time, in ms, at which the call first became active; 0 until then. */
  timeActive = 0;

  // The other side, as the server names it and as the softphone does.
  displayLabel = '';
  displayNumber = '';
  /** The server names nobody: `displayLabel` only says so. */
  isUnknownCaller = false;
  pspDisplayLabel = '';
  pspDisplayNumber = '';
  dialedNumber = '';
  contact: ContactLite | null = null;
  contactLabel = '';
  /** Whose presence is shown: never a personal or an external contact. */
  presenceContact: ContactLite | null = null;
  /** The group through which it came, and who was called first. */
  groupNumber = '';
  groupName = '';
  remoteNumberOrigin = '';
  remoteNameOrigin = '';

  /** This app has dialled it, or carries its voice. */
  isLocalCall = false;
  localAnswered = false;
  /** The user has hung up, or turned the caller away. */
  endedHere = false;
  isACDCall = false;
  /** An agent has silenced its ringer. No later event starts that again. */
  isSilenced = false;
  /** The number of the user's external hot-desk device, when the call reaches that. */
  ehduNumber: string | false = false;
  props: CallProps = {};

  /** The `ctiCallId` of its partner in a consultation. */
  consultLink: string | null = null;
  /** Only the server's events have revealed the consultation. */
  isAltConsult?: boolean;
  /** The softphone carries one call where the server shows two: the states then come from the server. */
  pspIsSingleLine?: boolean;
  isConferenceCall = false;
  confParticipants: ConfParticipant[] = [];
  /** The `ctiCallId` of the conference that has taken it in. */
  conferenceMaster: string | null = null;

  waitingForHold?: number;
  /** Declines a softphone part that rings on after the call was answered elsewhere. */
  pspCallTimeout?: Timer;
  /** A meeting's call that is being handed off. */
  toBeDeleted?: boolean;
  debugDestination?: Destination;

  /** Whether the other side's number may be shown. Asked each time, as the directory may load later. */
  get published(): boolean {
    const softphones = this.pspCall && this.pspDisplayNumber;
    return !isUnpublished(this.displayNumber || softphones || this.dialedNumber);
  }
  /** The emergency number that was dialled, on whichever phone. Undefined for any other call. */
  get helpNumber(): string | undefined {
    const dialled = this.pspCall?.properties?.CallNumber || this.dialedNumber || this.pspDisplayNumber;
    const [number] = dialled.split('@');
    const isForHelp = this.direction === CALL_DIRECTION.OUTGOING && isEmergencyNumber(number!);
    return isForHelp ? number : undefined;
  }
  get isForHelp(): boolean {
    return this.helpNumber !== undefined;
  }

  updateCtiCall(event: CtiCallEvent, session: CtiSession, caller: CtiCallerInfo): CtiChange {
    return updateCtiCall(this, event, session, caller);
  }
  updatePspCall(pspCall: PspCall | null): PspChange {
    return updatePspCall(this, pspCall);
  }
  /** Answers whether the contact changed. */
  updateContacts(clearIfUnknown = false, clearAlways = false): boolean {
    return updateContacts(this, clearIfUnknown, clearAlways);
  }

  /** Answers whether anything changed. Unless it is forced, a call that ends or has failed stays so. */
  aggregateCallStates(force = false, onLocalHold?: (call: CallV2) => void): boolean {
    return aggregateCallStates(this, force, onLocalHold);
  }
  getCtiCallStates(keep = false, keptState = this.state): States {
    return getCtiCallStates(this, keep ? keptState : undefined);
  }
  setTimeActive(): void {
    if (this.state === CALL_STATE.ACTIVE) this.timeActive ||= Date.now();
  }

  getSessions(): CtiSession[] {
    return Object.values(this.sessions as Record<string, CtiSession>);
  }
  getFirstSession(): CtiSession | null {
    const chosen = this.firstSession ? this.sessions[this.firstSession] : undefined;
    if (!chosen) this.firstSession = null;
    return chosen ?? this.getSessions()[0] ?? null;
  }
  getIncomingSession(): CtiSession | null {
    const sessions = [this.getFirstSession(), ...this.getSessions()];
    return sessions.find((session) => session?.direction === CALL_DIRECTION.INCOMING) ?? null;
  }
  isFeatureAllowed(features: number): boolean {
    return this.getFirstSession()?.isFeatureAllowed(features) ?? false;
  }
  getGlobalCtiCallId(): string {
    return this.getFirstSession()?.latestEvent.GLOBAL_CALL_ID || this.ctiCallId;
  }
  getLoggerId(): string | null {
    return this.getFirstSession()?.sessionId ?? (this.pspCallId ? `PSPCall:${this.pspCallId}` : null);
  }
  getSentDtmf(): string {
    return (this.pspCall ? this.pspCall.dtmfHistory : this.getFirstSession()?.sentDtmf) ?? '';
  }

  getDestinations(): Destination[] {
    return destinations.getDestinations(this);
  }
  /** The phone on which a plain "answer" takes the call. */
  getDefaultDest(): Destination | null {
    return destinations.getDefaultDest(this);
  }
  getActiveDestinations(): Destination[] {
    return destinations.getActiveDestinations(this);
  }
  getSessionForDest(destination?: Destination | null): CtiSession | null {
    return destinations.getSessionForDest(this, destination);
  }
  updateCtiDestinations(list?: readonly Destination[]): void {
    destinations.updateCtiDestinations(this, list);
  }

  getDisplayLabel(emptyIfUnknown = false, ignoreContact = false): string {
    const { contactLabel, displayLabel, displayNumber, pspDisplayLabel, pspDisplayNumber } = this;
    if (contactLabel && !ignoreContact) return contactLabel;
    const isSameNumber = displayNumber === pspDisplayNumber;
    // The softphone's name is better than a label that only repeats the number.
    if (displayLabel)
      return (displayLabel === displayNumber && isSameNumber && pspDisplayLabel) || displayLabel;
    if (pspDisplayLabel && (!displayNumber || isSameNumber)) return pspDisplayLabel;
    return emptyIfUnknown ? '' : Locale.S.UnknownCaller;
  }
  getDisplayNumber(): string {
    const softphones = this.pspCall && this.pspDisplayNumber !== 'anonymous' ? this.pspDisplayNumber : '';
    return this.displayNumber || softphones;
  }
  getDisplayString(withNumber = false): string {
    const [label, number] = [this.getDisplayLabel(true), this.getDisplayNumber()];
    if (withNumber && label && number && label !== number) return `${label} (${number})`;
    return label || number || Locale.S.UnknownCaller;
  }
  unpublishType(): PublishState {
    if (this.published) return CALL_PUBLISH_STATE.NONE;
    const isOutgoing = this.direction === CALL_DIRECTION.OUTGOING;
    return isOutgoing ? CALL_PUBLISH_STATE.NUMBER : CALL_PUBLISH_STATE.CONTACT;
  }

  /** Whether one of these bits of `CALL_ACTION` is set. */
  hasAction(actions: number): boolean {
    return (this.action & actions) !== 0;
  }
  hasLinkedCall(): boolean {
    return Boolean(this.consultLink || this.pspCall?.relatedCall);
  }
  /** Whether this is the call to the one who is consulted. */
  isConsultCall(): boolean {
    return this.hasLinkedCall() && !this.hasAction(CALL_ACTION.CONSULT);
  }
  /** Whether this is the call that was put aside for a consultation. */
  isConsultSrcCall(): boolean {
    return this.hasLinkedCall() && this.hasAction(CALL_ACTION.CONSULT);
  }

  isLocalAnswered(): boolean {
    return this.localAnswered || (this.pspCall !== null && this.direction === CALL_DIRECTION.INCOMING);
  }
  setLocalAnswered(answered: boolean): void {
    this.localAnswered = answered;
  }
}
