import { build, isPlainPage } from '../../core/build.ts';
import { LOG } from '../../core/log.ts';
import { asList, fromJson } from '../../core/utils/records.ts';
import { COMMS } from '../../server/http/index.ts';
import { isOutOfReach } from '../../server/http/probe.ts';
import { bridgePost, bridgePostDelete, bridgeRequest, offered } from './bridged.ts';
import { getOrgId } from './deployment.ts';
import { request } from './direct.ts';
import { loggedIn } from './login.ts';
import { path } from './path.ts';
import { NOT_OFFERED, service } from './state.ts';
import { MEET_MODEL } from '../channel-meets/index.ts';

// What can be asked about meets and conferences. Their models check the answers.

type Id = string | number;

export function getMeets() {
  return offered(bridgeRequest('meets', 'QuilloGetMeets'));
}

export function getAdhocMeets() {
  return offered(bridgeRequest('meets/adhoc', 'AdHocQuillo'));
}

export function getMeetRecordings() {
  return offered(bridgeRequest('meets/recordings', 'QuilloGetMeetRecordings'));
}

export async function startMeet(name: string, adhoc?: unknown, audio?: boolean, web?: boolean) {
  if (!name) {
    LOG.w('davavaservice', 'Ignoring startMeet() as there is no meet name provided');
    throw new Error('A meet needs a name');
  }
  const isServices = MEET_MODEL.meetType() === 'DAVAVA_MEET';
  const body = {
    name,
    operation: 'START_MEET',
    emailOff: false,
    ...(isServices && { join_before_minutes: 2, notification_off: true }),
    ...(adhoc ? { adhoc } : undefined),
    zebConfType: { audio, web },
  };
  return offered(bridgePost('meets', body, 'QuilloStartMeet'));
}

export async function endMeet(id: Id) {
  return offered(bridgePostDelete(path`meets/${id}`, 'QuilloEndMeet'));
}

export async function getMeetDetails(id: Id) {
  return offered(bridgeRequest(path`meets/${id}`, 'QuilloGetMeetDetails'));
}

export async function updateMeet(id: Id, record: object) {
  return offered(bridgePost(path`meets/${id}`, record, 'QuilloUpdateMeet'));
}

export async function inviteUsersToMeet(
  id: Id,
  contacts: readonly { unique_id?: string; primaryEmail?: string }[],
) {
  const users = contacts.map(({ unique_id, primaryEmail }) => ({
    user: unique_id ? { unique_id, org_id: getOrgId() } : { email: primaryEmail },
  }));
  const body = { message: 'MEET_INVITATION', emailOff: false, users };
  return offered(bridgePost(path`meets/${id}/invite`, body, 'QuilloInviteContacts'));
}

export async function getMeetRecording(id: Id) {
  return offered(bridgeRequest(path`meets/${id}/recording`, 'QuilloGetMeetRecording'));
}

export async function getMeetStatus(id: Id) {
  return offered(bridgeRequest(path`meets/${id}/status`, 'QuilloGetMeetStatus'));
}

/** Joins a meet. With a number, the conference calls that. */
export async function joinMeet(
  id: Id,
  phoneNumber?: string | null,
  personalId?: Id | null,
  mobileView = true,
) {
  const body = { mobileView, phoneNumber: phoneNumber || undefined, personalId: personalId || undefined };
  return offered(bridgePost(path`meets/${id}/users`, body, 'QuilloJoinMeet'));
}

export async function removeUserFromMeet(id: Id, personalId: Id) {
  return offered(bridgePostDelete(path`meets/${id}/users/${personalId}`, 'QuilloKickMeetUser'));
}

/** Who is invited. Nothing where the server refuses to tell that; it fails only while the server is out of reach. */
export async function getInvitees(id: Id): Promise<unknown[]> {
  const request = bridgeRequest(path`meets/${id}/invitees?noredirect=true`, 'QuilloGetMeetParticipants');
  const answer = await request.catch((failure: unknown) => {
    if (isOutOfReach(failure)) throw failure;
  });
  return answer === NOT_OFFERED ? [] : asList(answer);
}

/** The same, and an empty list after a failure. */
export async function getAdhocMeetParticipants(id: Id): Promise<unknown[]> {
  try {
    return await getInvitees(id);
  } catch (error) {
    LOG.e('ADHOC_MEET', `getAdhocMeetParticipants server call has failed: ${error}`);
    return [];
  }
}

/** An empty list after a failure. */
export async function getMeetParticipants(id: Id): Promise<unknown> {
  try {
    const { participants, personalId } = await offered<{ participants: { href: string }; personalId: Id }>(
      bridgeRequest(path`meets/${id}/users?noredirect=true`, 'QuilloGetMeetParticipants'),
    );
    const text = await askConference(participants.href, personalId, 'QuilloGetMeetParticipantsDirect');
    const list = fromJson(text);
    if (list === undefined) LOG.e('MEET_MODEL', `Invalid response to participants request: ${text}`);
    return list ?? [];
  } catch (error) {
    LOG.e('MEET_MODEL', `getMeetParticipants server call has failed: ${error}`);
    return [];
  }
}

/** Asks the conferencing server at an address that one of its records names. */
export async function zebRequest(url: string, personalId: Id = ''): Promise<unknown> {
  const fresh = build.browser ? `${url}${url.includes('?') ? '&' : '?'}cacheoverride=${Math.random()}` : url;
  const answer = fromJson(await askConference(fresh, personalId, 'ZEBRequest'));
  if (answer === undefined) LOG.e('davavaservice', `Invalid response from ${url}`);
  return answer ?? {};
}

function askConference(url: string, personalId: Id, counter: string): Promise<string> {
  // A page over plain http reaches other hosts only through its own host's proxy.
  const address = isPlainPage() ? `http://${location.host}?kivourl=${encodeURIComponent(url)}` : url;
  const login = String(personalId);
  return COMMS.webRequest(
    '',
    undefined,
    'GET',
    counter,
    'application/json',
    false,
    address,
    login,
    '',
    false,
    true,
  );
}

export async function getDavavaMeets(): Promise<unknown> {
  await loggedIn();
  return request('me/meets', service.token, 'DavavaGetMeets');
}

export async function getDavavaMeet(id: Id): Promise<unknown> {
  return request(path`meets/${id}`, service.token, 'DavavaGetMeetDetails');
}
