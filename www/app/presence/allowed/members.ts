import { send } from '../../core/bus.ts';
import { asList, asText } from '../../core/utils/records.ts';
import { AddressMap } from '../../core/text/names.ts';
import { ServerCopy } from '../../server/server-copy.ts';
import { unlessDone } from '../../server/lost-answers.ts';
import { SERVICES } from '../../server/services/index.ts';
import { explainFailure } from './failure.ts';

let members: { contactLogin: string }[] = [];
/** The members' logins in the server's spelling. The keys match in any case. */
let logins = new AddressMap<string>();
const atServer = new ServerCopy<unknown>();

function take(listed: Iterable<unknown>): void {
  const named = [...listed].map(asText).filter(Boolean);
  logins = new AddressMap(named.map((login) => [login, login]));
  members = [...logins.values()].map((contactLogin) => ({ contactLogin }));
}

export function getWhiteListMembers(): readonly { contactLogin: string }[] {
  return members;
}

export function isContactInWhitelist(contact: { login?: string } | null | undefined): boolean {
  return logins.has(contact?.login ?? '');
}

/** Clears the local copy only, as the server has emptied its list. Responses that are still under way are stale. */
export function clearAllWhiteListMembers(): void {
  atServer.outdate();
  take([]);
}

async function read(): Promise<void> {
  const listed = await atServer.read(() => SERVICES.getWhiteListMembers());
  take(asList(listed));
}

export async function fetchWhiteListMembers(): Promise<void> {
  await read();
  send('refreshWhiteList');
}

/** Changes the list. If it can't be fetched again afterwards, the change is applied to the local copy. */
async function change(request: Promise<unknown>, changed: readonly string[], areMembers: boolean) {
  const isDone = () => changed.every((login) => logins.has(login) === areMembers);
  const answer = await unlessDone(atServer.change(request), () => read().then(isDone)).catch(explainFailure);
  const others = [...logins.values()].filter((login) => !changed.includes(login));
  await read().catch(() => take(areMembers ? [...others, ...changed] : others));
  return answer;
}

export function addWhiteListMembers(wanted: readonly string[]): Promise<unknown> {
  const added = wanted.filter((login) => !logins.has(login));
  return change(SERVICES.addWhiteListMembers(added), added, true);
}

export function removeWhiteListMembers(unwanted: readonly string[]): Promise<unknown> {
  const removed = unwanted.flatMap((login) => logins.get(login) ?? []);
  return change(SERVICES.removeWhiteListMembers(removed), removed, false);
}
