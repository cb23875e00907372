import { partition, uniqBy } from 'es-toolkit';
import { html } from 'lit';
import { comparable, inOneWord } from '../../../../app/core/text/comparable.ts';
import { itemsOf } from '../../records/message.ts';
import { services } from '../../services/index.ts';
import { convertUserToChatPrincipal, type Avatars } from '../../services/principal.ts';
import { t } from '../../services/texts.ts';
import '../avatar.ts';
import { icon } from '../svg.ts';

export interface Candidate {
  /** "here" is everybody. */
  userId: string;
  displayName: string | undefined;
  email?: string | undefined;
  avatars?: Avatars | null | undefined;
}

type Members = readonly { userId: string }[];

const mostCandidates = 50;

/** A name as it is searched for. The platform has some as a Mac writes them, with separate accents. */
export const searchable = (name: string): string => comparable(name.normalize());

/**
 * Finds the people who can be mentioned: for a lone at sign the conversation's members, otherwise people of the company
 * or, offline, of the cache.
 */
export async function fetchMentions(query: string, members: Members): Promise<Candidate[]> {
  const found =
    !query.trim() && members.length
      ? await membersOf(members)
      : [...everyone(query), ...inOrder(query, othersOf(members).map(candidateOf), await search(query))];
  return found.filter(({ userId, displayName }) => userId && displayName);
}

/**
 * Members whose name fits, then others whose name does, then whoever was found by something else. Each word of the query
 * has to begin one of the name's.
 */
export function inOrder(
  query: string,
  members: readonly Candidate[],
  found: readonly Candidate[],
): Candidate[] {
  const words = searchable(query).trim().split(/\s+/);
  const fits = ({ displayName = '' }: Candidate) => {
    const name = searchable(` ${displayName} ${inOneWord(...displayName.split(' '))}`);
    return words.every((word) => name.includes(` ${word}`));
  };
  const [named, others] = partition(found, fits);
  return uniqBy([...members.filter(fits), ...named, ...others], ({ userId }) => userId);
}

function everyone(query: string): Candidate[] {
  const here = t('wz_chat.here');
  return here.toLowerCase().startsWith(query) ? [{ userId: 'here', displayName: `@${here}` }] : [];
}

const othersOf = (members: Members) =>
  members.map(({ userId }) => userId).filter((id) => id !== services.session.userId);

async function membersOf(members: Members): Promise<Candidate[]> {
  const others = othersOf(members).slice(0, mostCandidates);
  await services.directory.getPrincipals(others);
  return others.map(candidateOf);
}

function candidateOf(userId: string): Candidate {
  const { displayNames, emails, avatars } = services.directory;
  return {
    userId,
    displayName: displayNames.get(userId),
    email: emails.get(userId),
    avatars: avatars.get(userId),
  };
}

async function search(query: string): Promise<Candidate[]> {
  const { hub, session, cache, directory } = services;
  if (hub.isOffline())
    return ((await cache.searchUsers(query)) ?? []).map(({ principalId }) => candidateOf(principalId));
  await session.whenSignedIn();
  const ask = async ($SearchKeys: string) =>
    itemsOf(
      await hub.admin.getUsers({
        $Skip: 0,
        $Top: mostCandidates,
        $Search: encodeURIComponent(query.replace(/\p{Surrogate}/gu, '')),
        $SearchKeys,
        $Orderby: 'name',
      }),
    );
  const page = await ask(query && 'name,email');
  // A full page may only hold matches by address, so those by name are requested separately.
  const named = query && page.length >= mostCandidates ? await ask('name') : [];
  return [...named, ...page].map((user) => {
    const { name, email, avatars } = convertUserToChatPrincipal(user, directory.useNicknames);
    return { userId: user.userId, displayName: name, email, avatars };
  });
}

export function candidateRow({ userId, displayName = '', email, avatars }: Candidate, isReversed = false) {
  const avatar = html`<vx-avatar
    .userId=${userId}
    .name=${displayName}
    .imgSrc=${avatars?.[50] ?? ''}
    .initialsPixelFontSize=${10}
  ></vx-avatar>`;
  return html`${userId === 'here' ? icon('announcement') : avatar}
    <span>${isReversed ? displayName.split(' ').reverse().join(' ') : displayName}</span>
    <span class="suggestion-detail">${email}</span>`;
}
