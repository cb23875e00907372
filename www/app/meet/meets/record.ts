import { LOG } from '../../core/log.ts';
import { shortText } from '../../core/text/long-text.ts';
import { asList, asText, asTime, isRecord, isTrue, withFlags } from '../../core/utils/records.ts';

export const TAG = 'Meet';

export type MeetId = string | number;

export interface DialInNumber {
  phoneNumber: string;
  phoneNumberLabel: string;
}

/** Somebody who is there, as the conferencing service reports them. */
export interface Attendee {
  name: string;
  activespeaker: boolean;
}

export interface JoinAnswer {
  /** The user's login at the conference. */
  personalId: string;
  isAccessCodeRequiredFirst?: boolean;
  _links?: { weburl?: { href?: unknown } };
}

interface MeetStatus {
  meetingstatus?: string;
  issharingon: boolean;
  _embedded: { participants: Attendee[] };
}

/** Somebody to invite. */
export interface Invitee {
  unique_id?: string;
  primaryEmail?: string;
}

/** A meet or an ad-hoc conference: what the server has said of it, and what its model keeps. */
export interface MeetRecord {
  meetId: string;
  meetName?: string;
  channelName?: string;
  channelImage?: string;
  topic?: string;
  leader?: boolean;
  dialInNumbers?: DialInNumber[];
  maxExtensionLength?: string;
  dialingPrefix?: string;
  callbackPrefix?: string;
  /** The access code. */
  participantId?: string;
  participants?: Attendee[];
  personalId?: string;
  _links?: { details?: { href?: unknown } };
  status?: { href?: unknown };
  zebConfType?: { audio?: boolean; web?: boolean };
  startDateTime?: string | number;
  meetStartTime?: string | number;

  _detailsResp?: object;
  /** Just `true` where the collaboration service does the joining. */
  _joinResp?: JoinAnswer | true;
  _zebDetailsResp?: MeetStatus;
  zebStatusTimeout?: ReturnType<typeof setTimeout>;
  /** The keys that tell the conference who has dialled in. */
  dialInDtmf?: string;
}

/** The server writes them as texts or as numbers. */
const textFields = [
  'channelImage',
  'maxExtensionLength',
  'dialingPrefix',
  'callbackPrefix',
  'participantId',
  'personalId',
];
const names = ['meetName', 'channelName', 'topic'];
const plainFields = ['leader', '_links', 'status', 'startDateTime', 'meetStartTime'];

const recordsIn = (list: unknown): Record<string, unknown>[] => asList(list).filter(isRecord);

/** The id in a record or a notification; empty where it names no meet. */
export function idOf(record: unknown): string {
  return asText(Object(record).meetId);
}

/** Holds only the fields that came, so that it can be laid over what is known. */
export function readMeet(wire: unknown, meetId = idOf(wire)): MeetRecord {
  const given: Record<string, unknown> = withFlags(Object(wire), 'leader');
  const read: Record<string, unknown> = {};
  for (const name of textFields) if (asText(given[name])) read[name] = asText(given[name]);
  for (const name of names) if (asText(given[name])) read[name] = shortText(asText(given[name]));
  for (const name of plainFields) if (name in given) read[name] = given[name] ?? undefined;
  if (given.zebConfType) read.zebConfType = withFlags(Object(given.zebConfType), 'audio', 'web');
  if (given.dialInNumbers) read.dialInNumbers = readNumbers(given.dialInNumbers);
  if (given.participants) read.participants = readAttendees(given.participants);
  return { ...read, meetId };
}

export function readMeets(wire: unknown): MeetRecord[] {
  if (!Array.isArray(wire)) throw new Error('The list of meets is no list');
  const meets = wire.filter(idOf).map((each) => readMeet(each));
  if (meets.length < wire.length) LOG.w(TAG, `${wire.length - meets.length} listed meets have no id`);
  return meets;
}

function readNumbers(wire: unknown): DialInNumber[] {
  return recordsIn(wire)
    .map(({ phoneNumber, phoneNumberLabel }) => ({
      phoneNumber: asText(phoneNumber),
      phoneNumberLabel: shortText(asText(phoneNumberLabel)).replace(/^"(.*)"$/s, '$1'),
    }))
    .filter(({ phoneNumber }) => phoneNumber);
}

function readAttendees(wire: unknown): Attendee[] {
  return recordsIn(wire).map(({ name, displayname, activespeaker }) => ({
    name: shortText(asText(name) || asText(displayname)),
    activespeaker: isTrue(activespeaker),
  }));
}

export function readStatus(wire: unknown): MeetStatus {
  const { meetingstatus, issharingon, _embedded } = Object(wire);
  return {
    meetingstatus: asText(meetingstatus) || undefined,
    issharingon: isTrue(issharingon),
    _embedded: { participants: readAttendees(_embedded?.participants) },
  };
}

export function readJoin(wire: unknown): JoinAnswer {
  const { personalId, isAccessCodeRequiredFirst: asksFirst, _links } = Object(wire);
  if (!asText(personalId)) throw new Error('The answer to the join names no personal id');
  return { personalId: asText(personalId), isAccessCodeRequiredFirst: isTrue(asksFirst ?? true), _links };
}

export function joinAnswerOf(meet: MeetRecord | undefined): JoinAnswer | undefined {
  return meet?._joinResp === true ? undefined : meet?._joinResp;
}

export const isExpired = (meet: MeetRecord | undefined): boolean =>
  meet?._zebDetailsResp?.meetingstatus === 'Expired';

/** How a conference is held: in both ways if its record names neither. */
export const modesOf = ({ zebConfType }: MeetRecord) =>
  zebConfType?.audio || zebConfType?.web ? zebConfType : { audio: true, web: true };

/** When it begins. None where the record has no time that can be read. */
export function startOf({ startDateTime, meetStartTime }: MeetRecord): Date | undefined {
  const time = asTime(startDateTime || meetStartTime);
  return Number.isNaN(time) ? undefined : new Date(time);
}
