import { LOG } from '../../core/log.ts';
import { _getId } from '../../core/utils/enums.ts';
import { stringifyError, withNumbers } from '../../core/utils/records.ts';
import { isMinServer } from '../settings/versions/compare.ts';
import { checkHasResult } from '../errors.ts';
import { define, typed, type Identified } from './define.ts';

const CALENDAR = 'com.vorlund.calstatus.client.model.';

const WHITE_LIST = '/kvt/rest/api/v1/me/presence/whitelist';
const PENDING = '/kvt/rest/api/v1/me/presence/pendingrequest';

/** The result of a calendar operation: `val` is 1 if the server could use what it got. */
interface Outcome {
  val?: number;
}

const outcomeIn = (reply: unknown) => withNumbers(checkHasResult<Outcome>(reply), 'val');

/** The user's statuses, their schedules, and who may see the user's presence. */
export const statusOperations = define({
  getStatuses: {
    class: 'GetStatuses',
    counter: 'GetStatuses',
    failure: ['statuses', 'Failed to fetch Status List'],
  },
  createDefaultStatuses: (language: string) => ({
    class: 'CreateDefaultAccountStatusesForZamMobileUserV2',
    req: { language },
    counter: 'CreateDefaultStatuses',
    failure: ['defaultStatuses', 'Failed to get default Status'],
  }),
  addStatus: (status: object) => ({
    class: 'AddStatus',
    req: { status },
    counter: 'AddStatuses',
    debug: ['Services', `addStatus:${JSON.stringify(status)}`],
    failure: ['statuses', 'Failed to add status'],
  }),
  updateStatus: (status: { id?: unknown }) => ({
    class: 'EditStatus',
    sets: `status ${status.id}`,
    req: { status },
    counter: 'EditStatuses',
    debug: ['Services', `updateStatus:${JSON.stringify(status)}`],
    failure: (error: unknown) => LOG.e('statuses', `Failed to update status! ${stringifyError(error)}`),
  }),
  removeStatus: (status: Identified) => ({
    class: 'RemoveStatus',
    req: { statusId: _getId(status) },
    counter: 'DelStatuses',
    debug: ['Services', `removeStatus:${JSON.stringify(status)}`],
    failure: ['statuses', 'Failed to remove status!'],
  }),
  getCurrentStatus: {
    class: 'GetCurrentStatus',
    counter: 'GetCurrStatus',
    info: ['statuses', '[PERF] getCurrentStatus'],
    failure: ['statuses', 'Failed to fetch current status!'],
  },
  setCurrentStatus: (status: Identified) => ({
    class: 'SetCurrentStatusId',
    sets: 'current status',
    req: { statusId: _getId(status) },
    counter: 'SetCurrStatus',
    debug: ['Services', `setCurrentStatus:${JSON.stringify(status)}`],
    info: ['statuses', `SERVICES.setCurrentStatus(${_getId(status)})`],
    failure: ['statuses', 'Failed to set current status!'],
  }),
  /** The user's personal message. */
  SetCurrentStatusIMInlineText: (imInlineText: string) => ({
    class: 'SetCurrentStatusIMInlineText',
    sets: 'personal message',
    req: { imInlineText },
    counter: 'SetIMInline',
    info: ['statuses', '[PERF] SetCurrentStatusIMInlineText'],
    failure: ['statuses', 'Failed to set current status inline text!'],
  }),
  setImStatus: (imStatus: string) => ({
    class: 'SetCurrentStatusIMStatus',
    sets: 'away',
    req: { imStatus, accountID: null },
    counter: 'SetIMStatus',
    info: ['statuses', `status set to ${imStatus}`],
    failure: ['statuses', 'Failed to set current ImStatus'],
  }),

  getStatusAlarms: (timezone: string) => ({
    class: 'GetStatusAlarms',
    req: { timezone },
    counter: 'GetStatusAlarms',
    failure: ['statuses', 'Failed to get status alarms'],
  }),
  addStatusAlarm: (statusAlarm: object) => ({
    class: 'AddStatusAlarm',
    req: { statusAlarm },
    counter: 'AddStatusAlarm',
    failure: ['statuses', 'Failed to add status alarm'],
  }),
  editStatusAlarm: (statusAlarm: { id?: unknown }) => ({
    class: 'EditStatusAlarm',
    sets: `schedule ${statusAlarm.id}`,
    req: { statusAlarm },
    counter: 'EditStatusAlarm',
    failure: ['statuses', 'Failed to edit status alarm'],
  }),
  removeStatusAlarm: (alarm: Identified) => ({
    class: 'RemoveStatusAlarm',
    req: { statusAlarmId: _getId(alarm) },
    counter: 'DeleteStatusAlarm',
    failure: ['statuses', 'Failed to remove status alarm'],
  }),

  getCalCredentials: {
    class: `${CALENDAR}GetCalstatusSettingsV2`,
    counter: 'GetCalCreds',
    result: checkHasResult,
    failure: ['statuses', 'Failed to get CalstatusSettingsV2 for user!'],
  },
  updateGoogleCredentials: (googleCalendarId: string) => ({
    class: `${CALENDAR}UpdateGoogleCredentials`,
    sets: 'calendar account',
    req: { googleCalendarId },
    counter: 'UpdateGoogleCreds',
    result: outcomeIn,
    failure: ['statuses', 'Failed to update Google Credentials'],
  }),
  updateExchangeCredentials: (
    primaryEmailAddr: string,
    exchangeUsername: string,
    exchangePassword?: string | null,
  ) => ({
    class: `${CALENDAR}UpdateExchangeCredentials`,
    sets: 'calendar account',
    req: { primaryEmailAddr, exchangeUsername, exchangePassword: exchangePassword ?? undefined },
    counter: 'UpdateExchangeCreds',
    result: outcomeIn,
    failure: ['statuses', 'Failed to update Exchange Credentials'],
  }),
  updateCalStatusSettings: (calSettings: object) => ({
    class: `${CALENDAR}UpdateStatusSettings`,
    sets: 'calendar statuses',
    req: calSettings,
    counter: 'UpdateCalStatus',
    result: checkHasResult,
    failure: ['statuses', 'Failed to update Cal Status Settings!'],
  }),
  updateFeatureAccess: (access: object) => ({
    class: `${CALENDAR}UpdateFeatureAccessV2`,
    sets: 'calendar access',
    req: access,
    counter: 'UpdateFeatureAccess',
    result: checkHasResult,
    failure: ['statuses', 'Failed to update Calendar Feature Access V2 for user!'],
  }),

  getGroupInfo: () => {
    const name = isMinServer('9.2.0.21') ? 'GetGroupInfoV1' : 'GetGroupInfo';
    return {
      class: name,
      counter: name,
      result: checkHasResult,
      failure: ['services', 'Failed to get Group Info.'],
      reports: 'none',
    };
  },
  getGroupInfoForTN8820: (tenant: string, destination: string) => ({
    class: 'GetGroupInfoV2',
    req: { tenant, destination },
    counter: 'GetGroupInfoV2',
    result: checkHasResult,
    failure: ['services', 'Failed to get Group Info.'],
    reports: 'none',
  }),
  updateGroupPresence: (
    isAvailable: boolean,
    deviceNumber: string,
    groupNumber: string,
    isAvailableTemp?: boolean,
  ) => ({
    class: 'UpdateGroupPresence',
    sets: `presence in group ${groupNumber}`,
    req: {
      accountGroupPresence: {
        isAvailable,
        deviceNumber,
        groupNumber,
        ...(isMinServer('9.2.0.104') && { isAvailableTemp }),
      },
    },
    counter: 'UpdateGroupPresence',
    result: checkHasResult,
    failure: ['services', 'Failed to update Group presence'],
    reports: 'none',
  }),
  updateGlobalGroupPresence: (isGlobalGroupPresence: boolean) => ({
    class: 'UpdateGlobalGroupPresence',
    sets: 'presence in all groups',
    req: { isGlobalGroupPresence },
    counter: 'UpdateGlobalGroupPresence',
    result: checkHasResult,
    failure: ['services', 'Failed to update Global Group presence'],
    reports: 'none',
  }),

  /** Who may see the user's presence, by login. */
  getWhiteListMembers: {
    path: WHITE_LIST,
    counter: 'WhiteListFetch',
    result: typed<string[] | undefined>,
    failure: ['Presence Privacy', 'Failed to fetch whiteList Members'],
  },
  addWhiteListMembers: (logins: readonly string[]) => ({
    path: `${WHITE_LIST}/add`,
    method: 'POST',
    body: logins,
    counter: 'WhiteListAdd',
    failure: ['Presence Privacy', 'Failed to add whiteList Member(s)'],
  }),
  removeWhiteListMembers: (logins: readonly string[]) => ({
    path: `${WHITE_LIST}/delete`,
    method: 'DELETE',
    body: logins,
    counter: 'WhiteListRemove',
    failure: ['Presence Privacy', 'Failed to remove whiteList Member(s)'],
  }),
  /** Asks others to show their presence. */
  sendRequestToGetWhiteListed: (logins: readonly string[]) => ({
    path: '/kvt/rest/api/v1/users/presence/whitelist/request',
    method: 'POST',
    body: logins,
    counter: 'WhiteListRequestSend',
    failure: ['Presence Privacy', 'Failed to send presence request'],
  }),
  getPendingRequestsPresencePrivacy: {
    path: PENDING,
    counter: 'WhiteListRequestReceive',
    result: typed<{ imAddress: string; date: number | string }[] | undefined>,
    failure: ['Presence Privacy', 'Failed to get presence request'],
  },
  rejectRequestPresencePrivacy: (logins: readonly string[]) => ({
    path: `${PENDING}/delete`,
    method: 'DELETE',
    body: logins,
    counter: 'WhiteListRequestReject',
    failure: ['Presence Privacy', 'Failed to reject presence request'],
  }),
});
