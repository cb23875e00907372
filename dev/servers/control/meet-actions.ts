import type { Company } from '../company/company.ts';
import { endMeet, enterMeet, invite, leaveMeet, startMeet, type Conferencing } from '../company/meets.ts';
import type { Person } from '../company/people.ts';
import { bridgeNumber, openBridge } from '../conferencing/bridge.ts';
import { Refusal } from '../front/messages.ts';

interface Start {
  from: string;
  /** Logins with commas between them. */
  to: string;
  name: string;
  kind?: 'meet' | 'conference';
  /** The age that the invitation claims to have. */
  hoursAgo?: number | string;
}

/** The actions for meets and conferences. */
export function meetActions(company: Company, personOf: (name: string) => Person) {
  const { conferencing } = company;

  return {
    /** Has a colleague start a meet, join it and invite people. */
    startMeet({ from, to, name, kind = 'meet', hoursAgo = 0 }: Start): void {
      const leader = personOf(from);
      const invitees = to.split(',').map((login) => personOf(login.trim()));
      const meet = startMeet(company, leader, {
        name,
        isAdhoc: kind === 'conference',
        modes: { audio: true, web: true },
      });
      meet.attendees[0]!.hasJoined = true;
      for (const invitee of invitees)
        invite(company, meet, leader, invitee, Date.now() - Number(hoursAgo) * 3_600_000);
    },

    /** Has an invited person act in the latest meet of this name. "vanish" ends it without telling the clients. */
    actInMeet({ from, name, deed }: { from: string; name: string; deed: string }): void {
      const id = [...conferencing.meets.values()].findLast((each) => each.name === name)?.id;
      const { meet, attendee } = enterMeet(company, id, personOf(from));
      const play = (played: typeof attendee.played) => Object.assign(attendee, { hasJoined: true, played });
      const deeds: Record<string, () => unknown> = {
        join: () => play({}),
        speak: () => play({ speaks: true }),
        share: () => play({ shares: true }),
        leave: () => leaveMeet(company, meet, attendee),
        end: () => endMeet(company, meet),
        expire: () => (meet.isExpired = true),
        vanish: () => endMeet(company, meet, false),
      };
      if (!Object.hasOwn(deeds, deed)) throw new Refusal(400, `Nobody can ${deed} in a meet`);
      deeds[deed]!();
    },

    setConferencing(switches: Partial<Conferencing['switches']>): void {
      Object.assign(conferencing.switches, switches);
      openBridge(company, conferencing.switches.dialingPrefix + bridgeNumber);
    },
  };
}
