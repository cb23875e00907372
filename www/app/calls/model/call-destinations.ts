import { IS_DESKTOP_CLIENT } from '../../core/platform.ts';
import { CALL_UI } from '../ui/index.ts';
import { PHONE } from '../dial/phone.ts';
import { isSameId, type Destination } from '../../server/user/numbers/destination-record.ts';
import { oneNumberServiceActive } from '../../server/user/gates.ts';
import { USER } from '../../server/user/index.ts';
import type { CallV2 } from './call.ts';
import { CALL_DIRECTION, CALL_STATE } from './constants.ts';
import type { CtiCallEvent } from './cti-event.ts';
import type { CtiSession } from './cti-session.ts';

/** The user's phones on which the call rings or runs, the softphone first. */
export function getDestinations(call: CallV2): Destination[] {
  const all = [
    call.pspCall ? USER.activeSipPhoneDest : undefined,
    call.debugDestination,
    ...call.getSessions().flatMap((session) => session.destinations),
  ];
  return [...new Set(all)].filter((destination) => destination !== undefined);
}

export function getDefaultDest(call: CallV2): Destination | null {
  const all = getDestinations(call);
  if (!all.length) return null;
  const ringsOnDesktop = IS_DESKTOP_CLIENT && !oneNumberServiceActive() && call.state === CALL_STATE.RINGING;
  const chosen = !call.pspCall || ringsOnDesktop ? preferredOf(call, all) : USER.activeSipPhoneDest;
  return chosen ?? (all.length === 1 ? all[0]! : null);
}

function preferredOf(call: CallV2, all: readonly Destination[]): Destination | undefined {
  const { activeDevice } = USER.fetchTerminalData();
  const alerting = oneNumberServiceActive() ? all.find(({ clCtiId }) => clCtiId === activeDevice) : undefined;
  if (alerting || call.state !== CALL_STATE.RINGING) return alerting;
  const callUsing = PHONE.callUsing();
  return all.find(({ id }) => isSameId(id, callUsing)) ?? (call.pspCall ? USER.activeSipPhoneDest : all[0]);
}

export function getActiveDestinations(call: CallV2): Destination[] {
  const isOnOne = call.pspCall || call.direction === CALL_DIRECTION.INCOMING;
  if (call.state === CALL_STATE.RINGING || !isOnOne) return getDestinations(call);
  const destination = getDefaultDest(call);
  return destination ? [destination] : [];
}

export function getSessionForDest(call: CallV2, destination?: Destination | null): CtiSession | null {
  const isThere = ({ latestEvent }: CtiSession) => latestEvent.THIS_DEVICE_NUM === destination?.number;
  return (destination && call.getSessions().find(isThere)) || call.getFirstSession();
}

/** Points the sessions to the records of a newly fetched list of destinations. */
export function updateCtiDestinations(call: CallV2, list?: readonly Destination[]): void {
  for (const session of call.getSessions()) {
    session.destinations = destinationsOf(session.latestEvent, call, list);
  }
}

/** The destinations that an event is about. */
export function destinationsOf(
  event: CtiCallEvent,
  call: CallV2,
  all: readonly Destination[] = USER.destinations ?? [],
): Destination[] {
  const usable = CALL_UI.filterDestsActive(all, call.direction);
  const isHotDesk = ({ type, prgDN }: Destination) =>
    Boolean(event.EHDU_FLAG) && type === 'EHDU' && prgDN === event.THIS_DEVICE_NUM;
  return usable.filter((destination) => hasNumberOf(destination, event) || isHotDesk(destination));
}

function hasNumberOf({ number }: Destination, event: CtiCallEvent): boolean {
  return Boolean(number) && (number === event.THIS_DEVICE_NUM || number === event.EHDU_NUMBER);
}
