import { compareCodeUnits, nameText } from '../../../core/text/names.ts';
import type { StreamMember } from '../../../items/chat/cloud/stream-participant.ts';

export const keyOf = ({ userId, contact }: StreamMember): unknown => userId ?? contact?.id;

/** The members by name, each once. Those whom nobody knows come first. */
export function listedMembers(members: readonly StreamMember[]): StreamMember[] {
  const nameOf = ({ contact, name }: StreamMember) => (contact ? nameText(contact) : name);
  const once = new Map(members.map((member) => [keyOf(member), member]));
  return [...once.values()].sort((a, b) => compareCodeUnits(nameOf(a), nameOf(b)));
}

/** What the service is to be asked for. Members who were taken out and picked again are left as they are. */
export function memberEdits(first: readonly StreamMember[], now: readonly StreamMember[]) {
  const [before, after] = [new Set(first.map(keyOf)), new Set(now.map(keyOf))];
  return {
    added: now.flatMap((member) => (before.has(keyOf(member)) ? [] : (member.contact ?? []))),
    removed: first.flatMap((member) => (after.has(keyOf(member)) ? [] : (member.userId ?? []))),
  };
}
