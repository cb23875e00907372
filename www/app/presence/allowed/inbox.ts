import { isEqual } from 'es-toolkit';
import { post, send } from '../../core/bus.ts';
import { removeClass } from '../../core/dom/elements.ts';
import { LOG } from '../../core/log.ts';
import { nullFunc } from '../../core/namespace.ts';
import { addressKey, isSameAddress } from '../../core/text/names.ts';
import { asList, asTime } from '../../core/utils/records.ts';
import { newQueue } from '../../core/utils/waiting.ts';
import { NOTIFICATIONS } from '../../device/notices/index.ts';
import { SERVICES } from '../../server/services/index.ts';
import { isPresencePrivacyActivated } from '../../server/user/rights.ts';
import { user } from '../../server/user/state.ts';
import { CONTACTS } from '../../store/contacts/index.ts';
import { DATASTORE, type PresenceRequest } from '../../store/datastore.ts';
import { explainFailure, TAG } from './failure.ts';
import { mergeRequests, withRequest } from './requests.ts';

export const WHITELIST_REQUEST_PRESENCE = 'whiteList-request-presence' as const;

/** The requests; undefined until the stored ones are read. */
let requests: PresenceRequest[] | undefined;
let unread = 0;
/** Runs updates one after another, as the server's list, its pushes and read marks arrive in any order. */
const queue = newQueue();

function inTurn<Result>(step: (held: PresenceRequest[]) => Promise<Result>): Promise<Result> {
  return queue(async () => step((requests ??= await DATASTORE.getWhiteListRequests())));
}

/** Whether only those on the allowed list see the user's presence. */
export function isHiding(): boolean {
  return isPresencePrivacyActivated() && user.account.presencePrivacyAccountSettings === 'enabled';
}

export function getWhiteListCount(): number {
  return unread;
}

export function setWhiteListCount(count: number): void {
  unread = count;
  send('updateBadgeCount', { badgeName: 'whiteList' });
}

/**
 * What has changed in the list of requests, or one of them. The action is empty if there were none and still are none.
 */
export type RequestNews =
  | { action: 'requestsAdd' | 'requestsDelete' | ''; requests?: readonly PresenceRequest[] }
  | { action: 'requestAdd' | 'requestDelete'; contact: PresenceRequest | undefined };

function announce(news: RequestNews): void {
  post(WHITELIST_REQUEST_PRESENCE, news);
}

async function replace(next: PresenceRequest[]): Promise<void> {
  const isChanged = !isEqual(requests, next);
  for (const { contactLogin } of requests ?? []) {
    if (!next.some((request) => isSameAddress(request.contactLogin, contactLogin)))
      NOTIFICATIONS.clearPresenceRequest(contactLogin);
  }
  requests = next;
  setWhiteListCount(next.filter(({ readFlag }) => !readFlag).length);
  if (!isChanged) return;
  // The store logs a failure, and the server still has them.
  await Promise.allSettled([DATASTORE.clearWhiteListRequests(), DATASTORE.populateWhiteListRequests(next)]);
}

/** The cached requests. */
export function heldRequests(): readonly PresenceRequest[] {
  return requests ?? [];
}

export async function getPendingRequestsPresencePrivacy(): Promise<readonly PresenceRequest[]> {
  if (!isHiding()) throw new Error('Everybody sees the user’s presence');
  return heldRequests();
}

export async function fetchWhiteListRequests(fromServer = false): Promise<readonly PresenceRequest[]> {
  if (!fromServer) return heldRequests();
  return inTurn(async (held) => {
    const answer = await SERVICES.getPendingRequestsPresencePrivacy();
    const listed = asList(answer).filter((entry) => entry?.imAddress);
    await replace(mergeRequests(held, listed));
    const removal = held.length > 0 ? 'requestsDelete' : '';
    announce({ action: listed.length > 0 ? 'requestsAdd' : removal, requests });
    return heldRequests();
  });
}

/** Somebody asks to see the user's presence. If not even the server knows them, the request is dropped. */
export async function getRequestPresencePrivacy(message: { watcher: string; request_time: string }) {
  if (!isHiding()) return;
  LOG.d(TAG, '++getRequestPresencePrivacy()');
  const { watcher } = message;
  await inTurn(async (held) => {
    const contact = await CONTACTS.getContact(watcher, !CONTACTS.getContactById(watcher)).catch(nullFunc);
    if (!contact?.login) return;
    await replace(withRequest(held, contact.login, asTime(message.request_time) || Date.now()));
    NOTIFICATIONS.notifyPresenceRequest(message);
    announce({ action: 'requestAdd', contact: heldRequests().at(-1) });
  });
}

/** Drops requests that were answered, on this device or another. */
export function removeRequestPresencePrivacy(message?: { watchersAdded?: string; watchers?: string }): void {
  const ids = String(message?.watchersAdded ?? message?.watchers ?? '').split(',');
  // Only the server's list says whose request it was if they have left the directory.
  if (ids.some((id) => !CONTACTS.getContactById(id.trim()))) fetchWhiteListRequests(true).catch(nullFunc);
  inTurn(async (held) => {
    const logins = new Set(ids.map((id) => addressKey(CONTACTS.getContactById(id.trim())?.login)));
    const answered = held.filter(({ contactLogin }) => logins.has(addressKey(contactLogin)));
    if (answered.length > 0) await replace(held.filter((request) => !answered.includes(request)));
    for (const contact of answered) announce({ action: 'requestDelete', contact });
  }).catch(nullFunc);
}

export function markWhiteListRequestAsRead(which: {
  contactLogin: string | undefined;
  element?: HTMLElement | null | undefined;
}): void {
  const { contactLogin = '', element } = which;
  inTurn(async (held) => {
    const request = held.find((each) => isSameAddress(each.contactLogin, contactLogin));
    if (!request || !(await DATASTORE.markWhiteListRequestAsRead(request.contactLogin))) return;
    NOTIFICATIONS.clearPresenceRequest(contactLogin);
    requests = held.map((each) => (each === request ? { ...each, readFlag: 1 } : each));
    setWhiteListCount(Math.max(0, unread - 1));
    removeClass(element, 'unread');
  }).catch(nullFunc);
}

export function clearRequests(): void {
  inTurn(async (held) => {
    if (held.length === 0) return;
    await replace([]);
    announce({ action: 'requestsDelete' });
  }).catch(nullFunc);
}

/** Asks others for a place on their lists. */
export function sendRequestToGetWhiteListed(whom: { login?: string } | string[]): Promise<unknown> {
  const logins = Array.isArray(whom) ? whom : whom.login ? [whom.login] : [];
  return SERVICES.sendRequestToGetWhiteListed(logins).catch(explainFailure);
}

/** The request stays until the server says that it is gone. */
export function rejectRequestPresencePrivacy({ login = '' }: { login?: string }): Promise<unknown> {
  LOG.d(TAG, '++rejectRequestPresencePrivacy()');
  return SERVICES.rejectRequestPresencePrivacy([login]).catch(explainFailure);
}
