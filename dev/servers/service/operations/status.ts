import { omitBy } from 'es-toolkit';
import { remoteExtension } from '../../company/calls/index.ts';
import { randomUUID } from 'node:crypto';
import { standardStatuses, type Alarm, type Status } from '../../company/account.ts';
import { notify } from '../../company/notify.ts';
import { change, presenceChanged, statusOf } from '../../company/presence.ts';
import {
  AppError,
  entryOf,
  inNumbers,
  inTexts,
  nextId,
  removeEntry,
  type Context,
  type Operations,
  type Req,
} from './operation.ts';

const MOST_STATUSES = 30;
const MOST_ALARMS = 25;

/** The fields that the user may change even if the organisation manages the status. */
const alwaysOwn = ['cliNumber', 'cliNumberType', 'selectedRemoteExtension', 'userDefinedRE'];

export const statusOperations: Operations = {
  // Lists consist of texts, and single records have numbers and flags.
  getStatuses: ({ account }) => inTexts({ status: account.statuses }),
  createDefaultAccountStatusesForZamMobileUserV2(context) {
    const { statuses } = context.account;
    const missing = standardStatuses(context.company.softphones).filter(
      ({ name }) => !statuses.some((each) => each.name === name),
    );
    for (const status of missing.toReversed()) {
      statuses.unshift({
        ...status,
        id: statuses.some(({ id }) => id === status.id) ? nextId(statuses) : status.id,
      });
    }
    statusesChanged(context);
  },
  addStatus(context, { status }) {
    const { statuses } = context.account;
    if (statuses.length >= MOST_STATUSES) throw new AppError('FAILED_ADD_STATUS_MAX_LIMIT_REACHED');
    const added = checked(context, { ...status, id: nextId(statuses) }, 'FAILED_ADD_STATUS_NAME_EXIST');
    statuses.push(added);
    statusesChanged(context);
    return added;
  },
  editStatus(context, { status }) {
    const { statuses } = context.account;
    const before = entryOf(statuses, status.id);
    const own = Object.fromEntries(
      alwaysOwn.filter((field) => field in status).map((field) => [field, status[field]]),
    );
    const edited = before.isEditable
      ? checked(context, status, 'FAILED_EDIT_STATUS_NAME_EXIST')
      : { ...before, ...own };
    statuses[statuses.indexOf(before)] = edited;
    statusesChanged(context);
    return edited;
  },
  removeStatus(context, { statusId }) {
    const { id, isEditable } = entryOf(context.account.statuses, statusId);
    if (!isEditable || id === context.person.now.statusId) throw new AppError('FAILED_REMOVE_STATUS');
    removeEntry(context.account.statuses, id);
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

  getStatusAlarms: ({ account }) => inTexts({ statusAlarm: account.alarms.map(withoutZeros) }),
  addStatusAlarm(context, { statusAlarm }) {
    if (context.account.alarms.length >= MOST_ALARMS) throw new AppError('TOO_MANY_ALARMS');
    const added = { ...checkedAlarm(statusAlarm), id: nextId(context.account.alarms) };
    context.account.alarms.push(added);
    notify(context.company, context.person, 2005);
    return withoutZeros(added);
  },
  editStatusAlarm(context, { statusAlarm }) {
    const edited = Object.assign(entryOf(context.account.alarms, statusAlarm.id), checkedAlarm(statusAlarm));
    notify(context.company, context.person, 2005);
    return withoutZeros(edited);
  },
  removeStatusAlarm(context, { statusAlarmId }) {
    removeEntry(context.account.alarms, statusAlarmId);
    notify(context.company, context.person, 2005);
  },
};

const withoutZeros = (alarm: Alarm) => omitBy(alarm, (value) => value === 0);

function checkedAlarm(alarm: Alarm): Alarm {
  const { hour, min, timezone } = alarm;
  if (!(hour >= 0 && hour < 24 && min >= 0 && min < 60)) throw new AppError('INVALID_TIME');
  // Throws if there is no such zone.
  new Date().toLocaleString('en', { timeZone: timezone });
  return alarm;
}

/** The status to store. Refused if it names something that the account doesn't have. */
function checked({ account }: Context, status: Req, nameIsTaken: string): Status {
  const name = String(status.name ?? '')
    .trim()
    .toLowerCase();
  if (!name || name.length > 256) throw new AppError('INVALID_NAME');
  if (account.statuses.some((each) => each.id !== status.id && each.name.trim().toLowerCase() === name))
    throw new AppError(nameIsTaken);
  const { destinationIds, forwardList, deviceSettings, availabilities } = status as Status;
  const ids = [
    ...destinationIds.destinationId,
    ...forwardList.forward.map(({ destinationId }) => destinationId),
  ];
  if (!ids.every(Number.isInteger)) throw new AppError('INVALID_STATUS');
  for (const id of ids) if (id > 0) entryOf(account.destinations, id);
  if (!deviceSettings.deviceSetting || !availabilities.availability) throw new AppError('INVALID_STATUS');
  return { ...(status as Status), callSourceId: Number(status.callSourceId) || 0, isEditable: true };
}

/** Under the one-number service, the current status decides which device rings. */
function followWithTerminal({ company, person, account: { terminal } }: Context): void {
  const device = statusOf(company, person).unconditionalCtiDeviceId as string | undefined;
  if (company.callServer !== 'KOLBREK_TQ_SEVEN' || device === terminal.alerting) return;
  terminal.alerting = device;
  const extensions = { selectedRemoteExtension: remoteExtension, remoteExtensions: remoteExtension };
  notify(company, person, 2056, { deviceAlert: device ?? 'ALL', ...inNumbers(extensions) });
}

/** Tells the person's clients to fetch the statuses again. The id lets them ignore duplicates. */
function statusesChanged(context: Context): void {
  const { company, person } = context;
  followWithTerminal(context);
  notify(company, person, 2006, { id: randomUUID() });
  presenceChanged(company, person);
}
