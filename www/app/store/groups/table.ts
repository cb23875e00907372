/** A named list of colleagues, as the server keeps it. */
export interface ContactGroup {
  id: number;
  name?: string;
  /** "SUBSCRIBER" for the user's own groups. */
  type?: string;
  /** False for groups that the administrator has made. */
  isEditable?: boolean;
}

/** What the groups' model tells on the bus. */
export type GroupChange =
  | { type: 'list' }
  | { type: 'group'; group: ContactGroup }
  | { type: 'members'; group: ContactGroup; members: readonly string[] };

interface Entry {
  group: ContactGroup;
  /** The members' contact ids; undefined while they are not known. */
  members?: readonly string[] | undefined;
}

/**
 * Whether to show the group. The server sends the members of "LOGIN_NOTIFY" groups at login, but they are none of
 * the user's.
 */
const isShown = (group: ContactGroup) => group.type !== 'LOGIN_NOTIFY';

/** The groups and their members, in the server's order. */
export class GroupTable {
  private entries = new Map<number, Entry>();
  private isLoaded = false;
  private readonly tell: (change: GroupChange) => void;

  constructor(tell: (change: GroupChange) => void) {
    this.tell = tell;
  }

  /** Replaces the list. Groups that are still in it keep their members. */
  updateGroupList(groups: readonly ContactGroup[]): void {
    const entries = groups.filter(isShown).map((group) => ({ group, members: this.groupMembers(group.id) }));
    this.entries = new Map(entries.map((entry) => [entry.group.id, entry]));
    this.isLoaded = true;
    this.tell({ type: 'list' });
  }

  /** Adds or changes a group, and answers whether it is a new one. */
  updateGroup(group: ContactGroup): boolean {
    if (!isShown(group)) return false;
    const before = this.entries.get(group.id);
    this.entries.set(group.id, { ...before, group });
    this.tell({ type: 'group', group });
    return !before;
  }

  removeGroup(id: number): void {
    if (this.entries.delete(id)) this.tell({ type: 'list' });
  }

  updateGroupMembers(id: number, members: readonly string[]): void {
    const entry = this.entries.get(id);
    if (!entry) return;
    entry.members = members;
    this.tell({ type: 'members', group: entry.group, members });
  }

  addGroupMember(id: number, member: string): void {
    const members = this.groupMembers(id);
    if (members && !members.includes(member)) this.updateGroupMembers(id, [...members, member]);
  }

  removeGroupMember(id: number, member: string): void {
    const members = this.groupMembers(id);
    if (members?.includes(member)) this.updateGroupMembers(id, members.toSpliced(members.indexOf(member), 1));
  }

  /** Null until there has been a whole list. */
  groupList(): ContactGroup[] | null {
    return this.isLoaded ? [...this.entries.values()].map(({ group }) => group) : null;
  }

  group(id: number): ContactGroup | undefined {
    return this.entries.get(id)?.group;
  }

  groupMembers(id: number): readonly string[] | undefined {
    return this.entries.get(id)?.members;
  }
}
