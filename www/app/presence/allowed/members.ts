import { send } from '../../core/bus.ts';
import { ServerCopy } from '../../core/utils/server-copy.ts';
import { SERVICES } from '../../server/services/index.ts';
import { explainFailure } from './failure.ts';

let members: { contactLogin: string }[] = [];
let logins = new Set<string>();
const atServer = new ServerCopy<unknown>();

function take(listed: Iterable<unknown>): void {
  logins = new Set([...listed].filter((login): login is string => typeof login === 'string' && login !== ''));
  members = [...logins].map((contactLogin) => ({ contactLogin }));
}

export function getWhiteListMembers(): readonly { contactLogin: string }[] {
  return members;
}

export function isContactInWhitelist(contact: { login?: string } | null | undefined): boolean {
  return logins.has(contact?.login ?? '');
}

/** On the device only. */
export function clearAllWhiteListMembers(): void {
  take([]);
}

async function read(): Promise<void> {
  const listed = await atServer.read(() => SERVICES.getWhiteListMembers());
  take(Array.isArray(listed) ? listed : []);
}

export async function fetchWhiteListMembers(): Promise<void> {
  await read();
  send('refreshWhiteList');
}

// Once the server has taken a change it holds, even if the list can't be had now.

export async function addWhiteListMembers(wanted: readonly string[]): Promise<unknown> {
  const added = wanted.filter((login) => !logins.has(login));
  const answer = await atServer.change(SERVICES.addWhiteListMembers(added)).catch(explainFailure);
  await read().catch(() => take([...logins, ...added]));
  return answer;
}

export async function removeWhiteListMembers(unwanted: readonly string[]): Promise<unknown> {
  const removed = unwanted.filter((login) => logins.has(login));
  const answer = await atServer.change(SERVICES.removeWhiteListMembers(removed)).catch(explainFailure);
  await read().catch(() => take([...logins].filter((login) => !removed.includes(login))));
  return answer;
}
