interface MemberChange {
  group: number;
  member: string;
  isMember: boolean;
  /** The last request that had left when the server confirmed it. */
  confirmedAt?: number;
}

/** What the user has just changed themselves. A list that the server wrote before must not undo it. */
export class MemberChanges {
  private changes: MemberChange[] = [];

  begin(group: number, member: string, isMember: boolean): MemberChange {
    const change = { group, member, isMember };
    this.changes.push(change);
    return change;
  }

  drop(change: MemberChange): void {
    this.changes = this.changes.filter((other) => other !== change);
  }

  /** These members' places are asked for anew, and the answer says how it went. */
  forget(group: number, members: readonly string[]): void {
    this.changes = this.changes.filter(
      (change) => change.group !== group || !members.includes(change.member),
    );
  }

  /** Brings the list up to date that this request has fetched. */
  applyTo(group: number, members: readonly string[], request: number): readonly string[] {
    const isKnownThere = ({ confirmedAt = Infinity }: MemberChange) => confirmedAt < request;
    this.changes = this.changes.filter((change) => change.group !== group || !isKnownThere(change));
    return this.changes.reduce((list, { group: id, member, isMember }) => {
      if (id !== group || list.includes(member) === isMember) return list;
      return isMember ? [...list, member] : list.filter((other) => other !== member);
    }, members);
  }
}
