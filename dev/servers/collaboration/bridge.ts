import {
  addMember,
  enter,
  foundChannel,
  holderOf,
  isGuest,
  issueToken,
  memberOf,
  personPart,
  publish,
  record,
  removeMember,
} from '../company/channels.ts';
import { findPerson } from '../company/company.ts';
import { notify } from '../company/notify.ts';
import type { Person } from '../company/people.ts';
import { json, parse, Refusal, type Answer } from '../front/messages.ts';
import type { Rest, RestContext } from '../service/rest.ts';
import { nameIn } from './records.ts';

const channels = '/kvt/rest/api/v1/channels';

const offered =
  (route: Rest): Rest =>
  (context) => {
    const { isOn, faults } = context.company.collaboration;
    if (!isOn || faults.offersNothing) throw new Refusal(501, 'Not offered');
    return route(context);
  };

/** The service server's routes that use the collaboration service for a user. */
export const channelRoutes: Record<string, Rest> = {
  [`GET ${channels}/deployment`]: deployment,
  [`GET ${channels}/token`]: offered((context) => token(context, false)),
  [`POST ${channels}/token`]: offered((context) => token(context, true)),
  [`POST ${channels}`]: offered(({ company, person, incoming }) => {
    if (isGuest(person)) throw new Refusal(403, 'Guests have no channels of their own');
    return json({ data: { channelId: foundChannel(company.collaboration, person, nameIn(incoming)).id } });
  }),
  [`POST ${channels}/:id/users`]: offered(invite),
  [`DELETE ${channels}/:id/users/:address`]: offered(remove),
  [`DELETE ${channels}/:id`]: offered(({ company, person, params }) => {
    const service = company.collaboration;
    const { channel } = enter(service, params.id, person, 'owner');
    service.channels.delete(channel.id);
    publish(service, channel);
    for (const member of channel.members) notify(company, member.person, 2023, { CID: channel.id });
  }),
};

function deployment({ company, origin }: RestContext): Answer {
  const { isOn, clientId, orgId, meetType } = company.collaboration;
  const href = `${origin}/svc`;
  return json({
    _links: {
      apiUrl: { href: `${href}/` },
      channelServerUrl: { href },
      wssUrl: { href: href.replace('http', 'ws') },
    },
    mode: 'CHANNEL_PROVIDER_SANDBOX_MODE',
    clientId,
    orgId,
    meetType,
    quilloEnabled: String(isOn),
  });
}

function token({ company: { collaboration: service }, person }: RestContext, isNew: boolean): Answer {
  if (service.faults.refusesTokens) throw new Refusal(503, 'The collaboration service gives no tokens');
  const isInvited = [...service.channels.values()].some((channel) => memberOf(channel, person));
  if (isGuest(person) && !isInvited) throw new Refusal(403, 'Guests are unknown until they are invited');
  const current = isNew
    ? undefined
    : [...service.tokens.keys()].findLast((each) => holderOf(service, each) === person);
  const given = current ?? issueToken(service, person);
  const left = service.tokens.get(given)!.ends - Date.now();
  return json({ data: { access_token: given, expires_in: Math.round(left / 1000) } });
}

/** Invites all of them, or nobody if one can't be invited. */
function invite({ company, person, params, incoming }: RestContext): void {
  const { channel } = enter(company.collaboration, params.id, person, 'member');
  if (isGuest(person)) throw new Refusal(403, 'Guests invite nobody');
  const { users } = parse<{ users?: { user?: { unique_id?: string } }[] }>(incoming.body);
  if (!Array.isArray(users)) throw new Refusal(400, 'The users are missing');
  const named = users.map(({ user }, place): Person => {
    const found = findPerson(company, String(user?.unique_id));
    if (!found) throw new Refusal(404, `invitee ${place} not found`);
    return found;
  });
  const invitees = [...new Set(named)].filter((each) => !memberOf(channel, each));
  if (invitees.length === 0) return;
  for (const invitee of invitees) addMember(channel, invitee, 'BOARD_INVITED');
  const items = invitees.map(personPart);
  const object =
    items.length > 1 ? { objectType: 'collection', items } : { objectType: 'person', ...items[0] };
  record(company.collaboration, channel, person, { verb: 'invite', object });
  for (const invitee of invitees) notify(company, invitee, 2019, { CID: channel.id });
}

function remove({ company, person, params }: RestContext): void {
  const { channel } = enter(company.collaboration, params.id, person, 'owner');
  const member = channel.members.find((each) => each.person === findPerson(company, params.address!));
  if (!member || member.isOwner) throw new Refusal(404, 'There is no such member');
  removeMember(channel, member.person);
  notify(company, member.person, 2031, { CID: channel.id });
  const verb = member.status === 'BOARD_INVITED' ? 'cancel' : 'remove';
  record(company.collaboration, channel, person, {
    verb,
    object: { objectType: 'person', ...personPart(member.person) },
  });
}
