import { chunk } from 'es-toolkit';
import type { CloudUser } from '../../libs/ferrun-sdk.bundle/admin/records.ts';
import type { Ferrun as Sdk } from '../../libs/ferrun-sdk.bundle/host.ts';
import { shortText } from '../core/text/long-text.ts';
import { CONTACTS } from '../store/contacts/index.ts';
import { itemsOf, type ListedMember } from './conversations/records.ts';
import { FEW_RETRIES, isOutage, logFailure, outlasting, statusOf } from './failures.ts';
import { cloudSdk } from './sdk.ts';
import { isOffline } from './state.ts';

const IDS_IN_A_REQUEST = 100;

const usersById = new Map<string, CloudUser>();
const usersByEmail = new Map<string, CloudUser>();
/** Bots and outside contacts, who write but are no users: their names, and the requests for them. */
const otherNames = new Map<string, string>();
const otherRequests = new Map<string, Promise<void>>();
/** The ids that the platform has said not to know. */
const nobodies = new Set<string>();
const requests = new Map<string, Promise<CloudUser | undefined>>();
/** For each id, the batch that asks for it; and the ids of the batch that leaves after this turn. */
const batches = new Map<string, Promise<void>>();
/** The ids for which an outage has left no answer. */
export const unanswered = new Set<string>();
let waiting: { ids: string[]; answered: Promise<void> } | undefined;

let adminService: InstanceType<Sdk['AdminService']> | undefined;
let synchronisation: Promise<void> | undefined;

export function admin(): InstanceType<Sdk['AdminService']> {
  return (adminService ??= new (cloudSdk().AdminService)());
}

function remember({ sipPassword: _secret, ...record }: CloudUser): CloudUser {
  usersById.set(record.userId, record);
  if (record.email) usersByEmail.set(record.email, record);
  return record;
}

export function getUserById(id: string): CloudUser | undefined {
  return usersById.get(id);
}

/** The user with this id. Undefined without a network, or where the platform doesn't know them. */
export async function getUser(id: string): Promise<CloudUser | undefined> {
  if (usersById.has(id) || nobodies.has(id) || isOffline()) return usersById.get(id);
  const request = requests.get(id) ?? fetchUser(id).finally(() => requests.delete(id));
  requests.set(id, request);
  return request;
}

async function fetchUser(userId: string): Promise<CloudUser | undefined> {
  try {
    const record = await admin().getUser({ userId });
    return record && remember(record);
  } catch (failure) {
    logFailure('Failed to get user')(failure);
    if (statusOf(failure) !== 404 || Object(failure).body?.name !== 'UserNotFound') throw failure;
    nobodies.add(userId);
    return undefined;
  }
}

export async function getUserByEmail(email: string): Promise<CloudUser> {
  const record = usersByEmail.get(email) ?? remember(await admin().getUser({ userId: email }));
  usersByEmail.set(email, record);
  return record;
}

/** Gives those of the users who are known. All who ask in one turn share their requests. */
export async function getUsers(ids: readonly string[]): Promise<CloudUser[]> {
  const missing = isOffline() ? [] : ids.filter((id) => !usersById.has(id) && !nobodies.has(id));
  await Promise.all(new Set(missing.map((id) => batches.get(id) ?? addToBatch(id))));
  return ids.flatMap((id) => usersById.get(id) ?? []);
}

function addToBatch(id: string): Promise<void> {
  waiting ??= { ids: [], answered: Promise.resolve().then(sendBatch) };
  waiting.ids.push(id);
  batches.set(id, waiting.answered);
  return waiting.answered;
}

async function sendBatch(): Promise<void> {
  const { ids } = waiting!;
  waiting = undefined;
  const ask = async (some: string[]) => {
    const answer = await admin().getUsers({ items: some.join(','), $Top: IDS_IN_A_REQUEST });
    itemsOf(answer).forEach(remember);
  };
  try {
    await Promise.all(chunk(ids, IDS_IN_A_REQUEST).map((some) => outlasting(() => ask(some), FEW_RETRIES)));
    for (const id of ids) unanswered.delete(id);
  } catch (failure) {
    if (isOutage(failure)) for (const id of ids) unanswered.add(id);
    throw failure;
  } finally {
    for (const id of ids) batches.delete(id);
  }
}

/** Takes the names of members who are no users: the platform tells them with the members. */
export function learnNames(members: readonly ListedMember[]): void {
  for (const { userId, name } of members) if (name) otherNames.set(userId, name);
}

/** Learns the name of a writer who is no user. Each is asked for once, unless the request fails. */
export async function lookUpOther(id: string): Promise<void> {
  if (isOffline()) return;
  if (!otherRequests.has(id)) otherRequests.set(id, fetchOther(id));
  await otherRequests.get(id);
}

async function fetchOther(id: string): Promise<void> {
  try {
    const query = { items: encodeURIComponent(id), itemKeys: 'contactId, clientId' };
    const answer = await outlasting(() => admin().getEntities(query), FEW_RETRIES);
    const name = itemsOf(answer).find(({ entityId }) => entityId === id)?.name;
    if (name) otherNames.set(id, name);
    unanswered.delete(id);
  } catch (failure) {
    logFailure('Failed to get entity')(failure);
    if (isOutage(failure)) unanswered.add(id);
    otherRequests.delete(id);
  }
}

/** Compares the directory with the server's, as somebody is missing there: once in a run. It never rejects. */
export function attemptSynchonization(): Promise<void> {
  return (synchronisation ??= CONTACTS.synchronizeContacts().catch(
    logFailure('The directory was not synchronised'),
  ));
}

/** The id of somebody who takes part by text message: their number. */
const isNumber = (id: string): boolean => /^\+?\d+$/.test(id);

/** The name from the directory, else from the platform, else a number; empty when nobody knows the user. */
export function nameOfUser(id: string): string {
  const contact = CONTACTS.getContactByFerrunGuid(id);
  const known = usersById.get(id);
  const name = contact && `${contact.firstName ?? ''} ${contact.lastName ?? ''}`.trim();
  return (
    name || shortText(known?.name || known?.displayName || otherNames.get(id) || (isNumber(id) ? id : ''))
  );
}
