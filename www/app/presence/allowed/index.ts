import { LOG } from '../../core/log.ts';
import { executePromiseList } from '../../core/utils/steps.ts';
import { makeTimeLoggingFunc } from '../../core/tracing/durations.ts';
import {
  fetchWhiteListRequests,
  getPendingRequestsPresencePrivacy,
  getRequestPresencePrivacy,
  getWhiteListCount,
  heldRequests,
  isHiding,
  markWhiteListRequestAsRead,
  rejectRequestPresencePrivacy,
  removeRequestPresencePrivacy,
  sendRequestToGetWhiteListed,
  setWhiteListCount,
  WHITELIST_REQUEST_PRESENCE,
} from './inbox.ts';
import * as members from './members.ts';
import * as setting from './setting.ts';

/** Who may see the user's presence while it is hidden, and who asks to. */
export const WHITELIST = {
  get WHITELIST_REQUEST_PRESENCE(): string {
    return WHITELIST_REQUEST_PRESENCE;
  },
  startSync: makeTimeLoggingFunc(startSync, 'WHITELIST.startSync()'),
  ...members,
  ...setting,

  heldRequests,
  fetchWhiteListRequests,
  getPendingRequestsPresencePrivacy,
  getRequestPresencePrivacy,
  removeRequestPresencePrivacy,
  markWhiteListRequestAsRead,
  getWhiteListCount,
  setWhiteListCount,
  sendRequestToGetWhiteListed,
  rejectRequestPresencePrivacy,
};

async function startSync(throttle = false): Promise<void> {
  LOG.i('SYNC', 'whiteListModel sync START');
  const name = 'WHITELIST.loadWhiteListMembers -> ';
  const steps = [
    { name: `${name}fetchWhiteListRequests`, method: () => fetchWhiteListRequests(true) },
    { name: `${name}fetchWhiteListMembers`, method: members.fetchWhiteListMembers },
  ];
  if (isHiding()) await executePromiseList(throttle, steps);
  LOG.i('SYNC', 'whiteListModel sync COMPLETED');
}
