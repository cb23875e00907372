import { extensionLength, findPerson, type Company } from '../company/company.ts';
import {
  attendeeOf,
  endMeet,
  enterMeet,
  invite,
  leaveMeet,
  pagePath,
  startMeet,
  whoIsIn,
} from '../company/meets.ts';
import type { Attendee, Meet } from '../company/meets.ts';
import { json, parse, Refusal, type Answer } from '../front/messages.ts';
import { inTexts } from '../service/operations/operation.ts';
import type { Rest, RestContext } from '../service/rest.ts';
import { bridgeNumber, callOut, publicBridgeNumber } from './bridge.ts';

const api = '/kvt/rest/api/v1';

type InMeet = RestContext & { meet: Meet; attendee: Attendee };

const inMeet =
  (route: (context: InMeet) => Answer | void): Rest =>
  (context) =>
    route({ ...context, ...enterMeet(context.company, context.params.id, context.person) });

/** The service server's routes that use the conferencing server for a user. */
export const meetRoutes: Record<string, Rest> = {
  [`GET ${api}/meets`]: (context) => list(context, false),
  [`GET ${api}/meets/adhoc`]: (context) => list(context, true),
  [`POST ${api}/meets`]: start,
  [`GET ${api}/meets/:id`]: inMeet(details),
  [`DELETE ${api}/meets/:id`]: inMeet(({ company, meet, person }) => {
    if (meet.leader !== person) throw new Refusal(403, 'Only the leader ends a meet');
    endMeet(company, meet);
  }),
  [`POST ${api}/meets/:id/invite`]: inMeet(inviteAll),
  [`GET ${api}/meets/:id/invitees`]: inMeet(({ meet }) => {
    const invited = meet.attendees.filter(({ person }) => person !== meet.leader);
    return json(
      inTexts(
        invited.map(({ person, address }) => (person ? { userId: person.id } : { primaryEmail: address })),
      ),
    );
  }),
  [`GET ${api}/meets/:id/users`]: inMeet(({ meet, attendee: { personalId }, origin }) =>
    json({ participants: { href: `${origin}/conf/${meet.id}/participants` }, personalId }),
  ),
  [`POST ${api}/meets/:id/users`]: inMeet(join),
  [`DELETE ${api}/meets/:id/users/:personalId`]: inMeet(({ company, meet, attendee, params }) => {
    if (params.personalId !== attendee.personalId) throw new Refusal(403, 'That is somebody else');
    leaveMeet(company, meet, attendee);
  }),
  [`POST ${api}/me/collab/credentials`]: ({ company, incoming }) => {
    const { username, password } = parse(incoming.body);
    if (!username || !password) throw new Refusal(400, 'The name or the password is missing');
    company.conferencing.switches.credentials = 'valid';
  },
};

/** Ids and codes are numbers here and texts in notifications. A conference has its status address in another place. */
function recordOf({ company, meet, attendee, origin }: InMeet) {
  const hasStatus = !meet.isServices && !company.conferencing.switches.noStatusAddress;
  const address = hasStatus ? { href: `${origin}/conf/${meet.id}/status` } : null;
  return {
    meetId: Number(meet.id),
    meetName: meet.name,
    meetStartTime: String(meet.started),
    leader: attendee.person === meet.leader ? 'true' : null,
    personalId: Number(attendee.personalId),
    zebConfType: inTexts(meet.modes),
    topic: null,
    ...(meet.isAdhoc ? { _links: null, status: address } : { _links: { details: address } }),
  };
}

function list(context: RestContext, isAdhoc: boolean): Answer {
  const meets = [...context.company.conferencing.meets.values()].filter((meet) => meet.isAdhoc === isAdhoc);
  return json(
    meets.flatMap((meet) => {
      const attendee = attendeeOf(meet, context.person);
      return attendee ? recordOf({ ...context, meet, attendee }) : [];
    }),
  );
}

function details(context: InMeet): Answer {
  const { company, meet } = context;
  const { dialingPrefix, callbackPrefix } = company.conferencing.switches;
  const { zebConfType, ...record } = recordOf(context);
  return json({
    ...record,
    // Details leave out the default.
    ...((!context.meet.modes.audio || !context.meet.modes.web) && { zebConfType }),
    channelName: meet.name,
    participantId: Number(meet.accessCode),
    participants: inTexts(whoIsIn(meet)),
    // Only shorter numbers get the prefix.
    maxExtensionLength: extensionLength(company) + 1,
    dialInNumbers: meet.isServices
      ? null
      : [
          { phoneNumber: publicBridgeNumber, phoneNumberLabel: 'Berlin' },
          { phoneNumber: Number(bridgeNumber), phoneNumberLabel: '"Internal"' },
        ],
    ...(dialingPrefix && { dialingPrefix }),
    ...(callbackPrefix && { callbackPrefix }),
  });
}

/** Logs the service server in at the conferencing server, as is necessary for each new meet. */
function logIn({ conferencing: { switches } }: Company): void {
  if (switches.clockSkew) throw new Refusal(500, 'Timestamp clock skew');
  if (switches.credentials === 'invalid') throw new Refusal(500, 'ZEB credentials invalid');
  if (switches.credentials === 'missing') throw new Refusal(412, 'ZEB credentials not configured');
}

function start(context: RestContext): Answer {
  const { company, person, incoming } = context;
  const { name, operation, adhoc, zebConfType } = parse(incoming.body);
  if (!name || typeof name !== 'string' || operation !== 'START_MEET') {
    throw new Refusal(400, 'The name or the operation is missing');
  }
  logIn(company);
  const { audio = true, web = true } = Object(zebConfType);
  const meet = startMeet(company, person, { name, isAdhoc: Boolean(adhoc), modes: { audio, web } });
  return json(recordOf({ ...context, meet, attendee: attendeeOf(meet, person)! }));
}

/** Invites all of them, or nobody if one can't be invited. */
function inviteAll({ company, meet, person, incoming }: InMeet): void {
  const { users } = parse<{ users?: { user?: { unique_id?: string; email?: string } }[] }>(incoming.body);
  if (!Array.isArray(users)) throw new Refusal(400, 'The users are missing');
  const named = users.map(({ user }) => {
    const name = String(user?.unique_id ?? user?.email);
    const found = findPerson(company, name) ?? (name.includes('@') ? name.toLowerCase() : undefined);
    if (!found) throw new Refusal(400, `${name} is neither a colleague nor an address`);
    return found;
  });
  for (const who of new Set(named)) invite(company, meet, person, who);
}

function join({ company, meet, attendee, incoming, origin }: InMeet): Answer {
  const { personalId } = attendee;
  const { phoneNumber, personalId: named = personalId } = parse(incoming.body);
  if (String(named) !== personalId) throw new Refusal(403, 'That is somebody else');
  logIn(company);
  attendee.hasJoined = true;
  const { plainCode, callbackPrefix } = company.conferencing.switches;
  const joined = {
    personalId: Number(personalId),
    _links: { weburl: { href: origin + pagePath(meet, attendee) } },
    isAccessCodeRequiredFirst: plainCode ? 'false' : null,
  };
  if (!phoneNumber) return json(joined);
  const number = String(phoneNumber);
  const rings =
    number.startsWith(callbackPrefix) &&
    callOut(company, meet, attendee, number.slice(callbackPrefix.length));
  return json({ ...joined, dialoutInProgress: String(rings), ...(!rings && { dialOutFailReason: 'Busy' }) });
}
