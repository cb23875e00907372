import { createHash } from 'node:crypto';
import type { Room } from '../conferencing/room.ts';
import { Refusal } from '../front/messages.ts';
import { hangUp, type Leg } from './calls/index.ts';
import type { Company } from './company.ts';
import { notify } from './notify.ts';
import type { Person } from './people.ts';

/** The host of a meet, or somebody who is invited. */
export interface Attendee {
  name: string;
  address: string;
  /** Undefined for a guest from outside. */
  person?: Person;
  /** Their login at the conferencing server. */
  personalId: string;
  /** Whether one of their clients has joined and not left. */
  hasJoined: boolean;
  /** What a colleague without a page pretends to do. */
  played: { speaks?: boolean; shares?: boolean };
}

/** A meet of a channel, or an ad-hoc conference. */
export interface Meet {
  id: string;
  name: string;
  isAdhoc: boolean;
  modes: { audio: boolean; web: boolean };
  accessCode: string;
  started: number;
  leader: Person;
  attendees: Attendee[];
  /** The open pages of the meet, by the people's personal ids. */
  room: Room;
  /** The bridge's legs of all calls to the meet, including those that have ended. */
  lines: Map<Leg, Attendee>;
  isExpired: boolean;
  /**
   * Whether the collaboration service runs the meet. It then has no bridge for calls, and its status can't be
   * asked for.
   */
  isServices: boolean;
  /** Whether the host has ended it in the room. It stays in lists until the host's client reports the end here. */
  hasEndedInRoom?: boolean;
}

export interface Conferencing {
  meets: Map<string, Meet>;
  switches: {
    /** How the server answers for a meet that has ended. */
    gone: '404' | '500';
    /** Stays as it is until somebody stores new credentials. */
    credentials: 'valid' | 'invalid' | 'missing';
    clockSkew: boolean;
    createFail: boolean;
    noStatusAddress: boolean;
    dialingPrefix: string;
    callbackPrefix: string;
    /** Whether the bridge expects the personal id without a star. */
    plainCode: boolean;
  };
}

export function makeConferencing(): Conferencing {
  return {
    meets: new Map(),
    switches: {
      gone: '404',
      credentials: 'valid',
      clockSkew: false,
      createFail: false,
      noStatusAddress: false,
      dialingPrefix: '',
      callbackPrefix: '',
      plainCode: false,
    },
  };
}

/**
 * Digits made from the text. They are the same after a restart, as open pages outlive it. There is no zero, which
 * separates the access code from the personal id.
 */
const digitsFor = (text: string, count: number) =>
  [...createHash('sha256').update(text).digest().subarray(0, count)].map((byte) => (byte % 9) + 1).join('');

function addAttendee(meet: Meet, who: Person | string): Attendee {
  const known = typeof who === 'string' ? { name: who, address: who } : describe(who);
  const attendee = { ...known, personalId: digitsFor(known.address, 7), hasJoined: false, played: {} };
  meet.attendees.push(attendee);
  return attendee;
}

const describe = (person: Person) => ({
  person,
  name: `${person.firstName} ${person.lastName}`,
  address: person.address,
});

/** Ids are reused: a room's meets all have the same one. */
function freeId({ meets }: Conferencing): string {
  let id = 4701;
  while (meets.has(String(id))) id++;
  return String(id);
}

export function startMeet(
  company: Company,
  leader: Person,
  wishes: Pick<Meet, 'name' | 'isAdhoc' | 'modes'>,
): Meet {
  const { conferencing } = company;
  const id = freeId(conferencing);
  const meet: Meet = {
    ...wishes,
    id,
    accessCode: digitsFor(id, 5),
    started: Date.now(),
    leader,
    attendees: [],
    room: new Map(),
    lines: new Map(),
    isExpired: false,
    isServices: !wishes.isAdhoc && company.collaboration.meetType === 'DAVAVA_MEET',
  };
  conferencing.meets.set(meet.id, meet);
  addAttendee(meet, leader);
  notify(company, leader, meet.isAdhoc ? 2040 : 2020, { meetId: meet.id });
  return meet;
}

export function attendeeOf(meet: Meet, person: Person): Attendee | undefined {
  return meet.attendees.find((each) => each.person === person);
}

/** The meet with this id, if the person may see it. Others are told that there is none. */
export function enterMeet({ conferencing }: Company, id: string | undefined, person: Person) {
  const meet = conferencing.meets.get(id ?? '');
  const attendee = meet && attendeeOf(meet, person);
  if (!attendee) throw notFound(conferencing);
  return { meet, attendee };
}

export const notFound = ({ switches }: Conferencing) =>
  new Refusal(Number(switches.gone), 'Resource not found');

/** Invites a colleague or an outside address. */
export function invite(
  company: Company,
  meet: Meet,
  inviter: Person,
  who: Person | string,
  timestamp = Date.now(),
): void {
  const address = typeof who === 'string' ? who : who.address;
  const attendee = meet.attendees.find((each) => each.address === address) ?? addAttendee(meet, who);
  const inviterName = describe(inviter).name;
  if (typeof who === 'string') {
    const text = `${inviterName} invites you. Open ${pagePath(meet, attendee)} to take part.`;
    company.mails.push({ to: who, subject: `Invitation: ${meet.name}`, text });
  } else if (meet.isAdhoc) notify(company, who, 2041, { meetId: meet.id, timestamp, inviterName });
  else notify(company, who, 2021, { meetId: meet.id });
}

export const pagePath = (meet: Meet, { personalId }: Attendee) =>
  `/wd/${meet.id}/en-us/join?pid=${personalId}`;

export function leaveMeet(company: Company, meet: Meet, attendee: Attendee): void {
  Object.assign(attendee, { hasJoined: false, played: {} });
  for (const [socket, { key }] of meet.room) if (key === attendee.personalId) socket.close();
  if (attendee.person) notify(company, attendee.person, 2028, { meetId: meet.id });
}

/** Ends a meet. If that isn't announced, clients learn of it from their next request. */
export function endMeet(company: Company, meet: Meet, isAnnounced = true): void {
  company.conferencing.meets.delete(meet.id);
  for (const { person } of meet.attendees)
    if (person && isAnnounced) notify(company, person, 2022, { meetId: meet.id });
  for (const leg of meet.lines.keys()) hangUp(company, leg);
  for (const socket of meet.room.keys()) socket.close();
}

/** Everybody who takes part: with a client, on the page or by phone. */
export function whoIsIn(meet: Meet) {
  const seats = [...meet.room.values()];
  const callers = new Set(
    [...meet.lines].filter(([leg]) => leg.state === 'talking').map(([, caller]) => caller),
  );
  return meet.attendees.flatMap((attendee) => {
    const own = seats.filter(({ key }) => key === attendee.personalId);
    if (!attendee.hasJoined && !own.length && !callers.has(attendee)) return [];
    const doings = [attendee.played, ...own];
    return {
      name: attendee.name,
      ...(meet.isServices && { unique_id: attendee.address }),
      activespeaker: doings.some(({ speaks }) => speaks),
      sharing: doings.some(({ shares }) => shares),
      onPhone: callers.has(attendee),
    };
  });
}

export function seedConferences(company: Company): void {
  company.features.push('Collaboration');
  const [ann, bob] = [company.names.get('ann')!, company.names.get('bob')!];
  const meet = startMeet(company, bob, {
    name: 'Pipeline review',
    isAdhoc: true,
    modes: { audio: true, web: true },
  });
  attendeeOf(meet, bob)!.hasJoined = true;
  invite(company, meet, bob, ann);
}
