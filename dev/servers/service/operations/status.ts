import { randomUUID } from 'node:crypto';
import { standardStatuses } from '../../company/account.ts';
import { notify } from '../../company/notify.ts';
import { change, presenceChanged, statusOf } from '../../company/presence.ts';
import { entryOf, nextId, removeEntry, type Context, type Operations } from './operation.ts';

export const statusOperations: Operations = {
  getStatuses: ({ account }) => ({ status: account.statuses }),
  createDefaultAccountStatusesForZamMobileUserV2(context) {
    context.account.statuses = standardStatuses(context.company.softphones);
    statusesChanged(context);
  },
  addStatus(context, { status }) {
    const added = { ...status, id: nextId(context.account.statuses), isEditable: true };
    context.account.statuses.push(added);
    statusesChanged(context);
    return added;
  },
  editStatus(context, { status }) {
    const edited = Object.assign(entryOf(context.account.statuses, status.id), status);
    statusesChanged(context);
    return edited;
  },
  removeStatus(context, { statusId }) {
    removeEntry(context.account.statuses, statusId);
    statusesChanged(context);
  },

  getCurrentStatus: ({ company, person }) => ({
    ...statusOf(company, person),
    imStatus: person.now.away ? 'Away' : 'Idle',
    imInlineText: person.now.message,
  }),
  setCurrentStatusId(context, { statusId }) {
    context.person.now.statusId = entryOf(context.account.statuses, statusId).id;
    statusesChanged(context);
  },
  setCurrentStatusIMInlineText(context, { imInlineText }) {
    context.person.now.message = imInlineText;
    statusesChanged(context);
  },
  setCurrentStatusIMStatus: ({ company, person }, { imStatus }) =>
    change(company, person, { away: imStatus === 'Away' }),

  getStatusAlarms: ({ account }) => ({ statusAlarm: account.alarms }),
  addStatusAlarm(context, { statusAlarm }) {
    const added = { ...statusAlarm, id: nextId(context.account.alarms) };
    context.account.alarms.push(added);
    notify(context.company, context.person, 2005);
    return added;
  },
  editStatusAlarm(context, { statusAlarm }) {
    const edited = Object.assign(entryOf(context.account.alarms, statusAlarm.id), statusAlarm);
    notify(context.company, context.person, 2005);
    return edited;
  },
  removeStatusAlarm(context, { statusAlarmId }) {
    removeEntry(context.account.alarms, statusAlarmId);
    notify(context.company, context.person, 2005);
  },

  // Nobody's calendar is connected.
  getCalstatusSettingsV2: () => ({ calstatusEnabled: false }),

  getGroupInfo: ringGroups,
  getGroupInfoV1: ringGroups,
  getGroupInfoV2: ({ account, person }) => ({
    globalGroupPresenceControl: account.inRingGroups ? 'PRESENT' : 'ABSENT',
    number: person.extension,
  }),
  updateGroupPresence({ company, person, account }, { accountGroupPresence }) {
    const { groupNumber, isAvailable } = accountGroupPresence;
    const group = account.ringGroups.find((candidate) => candidate.groupNumber === String(groupNumber));
    if (group) group.groupPresence = isAvailable ? 'PRESENT' : 'ABSENT';
    else account.inRingGroups = isAvailable;
    notify(company, person, 2064, accountGroupPresence);
  },
  updateGlobalGroupPresence({ company, person, account }, { isGlobalGroupPresence }) {
    account.inRingGroups = isGlobalGroupPresence;
    notify(company, person, 2057);
  },
};

function ringGroups({ account }: Context) {
  return { groupInfo: account.ringGroups, globalGroupPresenceControl: account.inRingGroups ? '1' : '0' };
}

/** The person's clients fetch the statuses again; the id lets them do so once for each change. */
function statusesChanged({ company, person }: Context): void {
  notify(company, person, 2006, { id: randomUUID() });
  presenceChanged(company, person);
}
