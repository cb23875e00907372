import { notify } from '../../company/notify.ts';
import { groupsOf, type RingGroup } from '../../company/ring-groups.ts';
import { AppError, inTexts, type Context, type Operations } from './operation.ts';

/**
 * Whether the release remembers members who have left all groups. Before 9.2.0.104, it only knows who is present
 * now.
 */
const remembers = ({ company }: Context) =>
  company.version.localeCompare('9.2.0.104', 'en', { numeric: true }) >= 0;

const word = (isPresent: boolean) => (isPresent ? 'PRESENT' : 'ABSENT');

/** The person's hunt group. Clients don't name it if there is only one. */
const huntGroupOf = ({ company, person }: Context): RingGroup | undefined =>
  groupsOf(company, person).find(({ type }) => type === 'HUNT_GROUP');

export const ringGroupOperations: Operations = {
  getGroupInfo: listGroups,
  getGroupInfoV1: listGroups,
  getGroupInfoV2(context) {
    const membership = huntGroupOf(context)?.members.get(context.person);
    return {
      globalGroupPresenceControl: membership ? word(membership.isPresent) : '',
      number: context.person.extension,
    };
  },
  updateGroupPresence(context, { accountGroupPresence }) {
    const { company, person } = context;
    const { groupNumber, deviceNumber, isAvailable, isAvailableTemp = isAvailable } = accountGroupPresence;
    const named = groupsOf(company, person).find(({ number }) => number === String(groupNumber));
    const group = groupNumber === '' ? huntGroupOf(context) : named;
    if (!group || deviceNumber !== person.extension) throw new AppError('NOT_A_GROUP_MEMBER');
    group.members.set(person, { isPresent: isAvailable, isPresentTemp: isAvailableTemp });
    notify(company, person, 2057, { isAvailable: String(isAvailable), groupNumber: group.number });
  },
  updateGlobalGroupPresence(context, { isGlobalGroupPresence }) {
    if (!remembers(context)) throw new AppError('NOT_SUPPORTED');
    context.account.inRingGroups = isGlobalGroupPresence;
    notify(context.company, context.person, 2003);
  },
};

function listGroups(context: Context) {
  const { company, person, account } = context;
  const groupInfo = groupsOf(company, person).map(({ number, name, type, members }) => ({
    groupNumber: number,
    groupName: name,
    groupType: type,
    number: person.extension,
    groupPresence: word(members.get(person)!.isPresent),
    ...(remembers(context) && { groupPresenceTemp: word(members.get(person)!.isPresentTemp) }),
  }));
  return inTexts({
    groupInfo,
    ...(remembers(context) && { globalGroupPresenceControl: account.inRingGroups ? '1' : '0' }),
  });
}
