import type { Group } from '../../company/account.ts';
import { changeList, contactRecord } from '../../company/directory.ts';
import { notify } from '../../company/notify.ts';
import { offerDirectoryFile } from '../files.ts';
import { entryOf, nextId, removeEntry, type Context, type Operations } from './operation.ts';

/** A client asks for so many people at once, no more. */
const maxContacts = 200;

export const directoryOperations: Operations = {
  synchronizeDirectoryContacts: ({ company }, { timeStamp }) => changeList(company, timeStamp),
  getDirectoryContacts({ company }, { contactIds }) {
    const ids = (contactIds.contactId as string[]).slice(0, maxContacts);
    return {
      contact: ids.flatMap((id) => {
        const person = company.people.get(id);
        return person ? [contactRecord(person)] : [];
      }),
    };
  },
  getDirectoryContactFile: ({ company, origin }) => offerDirectoryFile(company, origin),

  getCorpContactGroups: ({ account }) => ({
    corpContactGroup: account.groups.map(recordOf),
  }),
  addCorpContactGroup(context, { corpContactGroup }) {
    const group = { ...corpContactGroup, id: nextId(context.account.groups) };
    context.account.groups.push({ ...group, members: new Set() });
    notify(context.company, context.person, 2007);
    return group;
  },
  editCorpContactGroup(context, { corpContactGroup }) {
    const group = Object.assign(entryOf(context.account.groups, corpContactGroup.id), corpContactGroup);
    notify(context.company, context.person, 2007);
    return recordOf(group);
  },
  removeCorpContactGroup(context, { corpGroupId }) {
    removeEntry(context.account.groups, corpGroupId);
    notify(context.company, context.person, 2007);
  },
  getCorpContactGroupMembers: ({ account }, { corpGroupId }) => ({
    corpContactGroupMember: [...entryOf(account.groups, corpGroupId).members].map((id) => ({ id })),
  }),
  editCorpContactGroupMembership: (context, { corpGroupId, addMembers, removeMembers }) =>
    changeMembers(
      context,
      corpGroupId,
      addMembers?.corpContactGroupMember,
      removeMembers?.corpContactGroupMember,
    ),
  addCorpContactGroupMember: (context, { corpGroupId, corpContactGroupMember }) =>
    changeMembers(context, corpGroupId, [corpContactGroupMember]),
  removeCorpContactGroupMember: (context, { corpGroupId, corpContactGroupMember }) =>
    changeMembers(context, corpGroupId, [], [corpContactGroupMember]),

  getCorporateLocations: ({ company }) => ({ corporateLocation: company.locations }),
  addCorporateLocation({ company }, { corporateLocation }) {
    const location = { ...corporateLocation, id: nextId(company.locations) };
    company.locations.push(location);
    return location;
  },
  editCorporateLocation: ({ company }, { corporateLocation }) =>
    Object.assign(entryOf(company.locations, corporateLocation.id), corporateLocation),
  removeCorporateLocation: ({ company }, { corporateLocationId }) =>
    removeEntry(company.locations, corporateLocationId),
};

/** A group as clients see it; they ask for its members apart. */
const recordOf = ({ id, name, type }: Group) => ({ id, name, type });

type Members = { id: string }[];

function changeMembers(context: Context, groupId: number, added: Members = [], removed: Members = []): void {
  const { members } = entryOf(context.account.groups, groupId);
  for (const { id } of added) members.add(id);
  for (const { id } of removed) members.delete(id);
  notify(context.company, context.person, 2008, { id: groupId });
}
