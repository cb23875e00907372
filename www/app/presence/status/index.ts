import { makeTimeLoggingFunc } from '../../core/tracing/durations.ts';
import { isSameId } from '../../server/user/numbers/destination-record.ts';
import { user } from '../../server/user/state.ts';
import { PSP } from '../../softphone/index.ts';
import {
  getDeviceLocked,
  getPhoneBusyStatus,
  retryReverts,
  setAwayLockedStatus,
  setDeviceLocked,
  setNativePhoneBusyStatus,
} from './automatic.ts';
import {
  fetchCalCredentials,
  getCalCredentials,
  getCalStatus,
  setCalStatus,
  updateCalFeatureAccess,
} from './calendar.ts';
import {
  fetchCurrentStatus,
  setCurrentStatus,
  setCurrentStatusIMInlineText,
  setCurrentStatusTo,
} from './current.ts';
import { addStatus, fetchStatuses, removeStatus, updateStatus } from './list.ts';
import { blocksCalls, offers, ringing, STATUS_MAX_LENGTH } from './record.ts';
import { correctForwardStatusDestinations } from './repair.ts';
import { onStart, startSync } from './start.ts';
import { getStatusById, statuses } from './state.ts';

/** The user's statuses, which of them holds, and what changes it by itself. Says "refreshStatus" on the bus. */
export const STATUS = {
  STATUS_MAX_LENGTH,
  onStart: makeTimeLoggingFunc(onStart, 'STATUS.onStart()'),
  startSync,

  getStatuses: () => statuses.list,
  getStatusById,
  fetchStatuses,
  addStatus,
  updateStatus,
  removeStatus,
  correctForwardStatusDestinations,

  getCurrentStatus: () => statuses.current,
  getCurrentStatusSetDeferred: () => statuses.currentIsKnown,
  fetchCurrentStatus,
  setCurrentStatus,
  setCurrentStatusTo,
  setCurrentStatusIMInlineText,
  isDND: (): boolean => blocksCalls(statuses.current),
  isAvailableVideo: (): boolean => offers(statuses.current, 'AvailableVideo'),
  isPSPInRingGroup,

  setNativePhoneBusyStatus,
  getPhoneBusyStatus,
  setAwayLockedStatus,
  setDeviceLocked,
  getDeviceLocked,
  /** The server's session is back. */
  connected: retryReverts,

  getCalCredentials,
  fetchCalCredentials,
  updateCalFeatureAccess,
  getCalStatus,
  setCalStatus,
};

function isPSPInRingGroup(): boolean {
  return (user.destinations ?? [])
    .filter(({ id }) => ringing(statuses.current).some((each) => isSameId(each, id)))
    .some(({ number, sipUserName }) =>
      [number, sipUserName].some((name) => name && PSP.isCalledDNMatchesPSP(name)),
    );
}
