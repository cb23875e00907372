import { html } from 'lit';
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

/** For a lone at sign the conversation's members; otherwise whoever the company, or offline the cache, has. */
export async function fetchMentions(query: string, members: Members): Promise<Candidate[]> {
  const found =
    !query.trim() && members.length
      ? await membersOf(members)
      : [...everyone(query), ...(await search(query))];
  return found.filter(({ userId, displayName }) => userId && displayName);
}

function everyone(query: string): Candidate[] {
  const here = t('wz_chat.here');
  return here.toLowerCase().startsWith(query) ? [{ userId: 'here', displayName: `@${here}` }] : [];
}

async function membersOf(members: Members): Promise<Candidate[]> {
  const { directory, session } = services;
  const others = members
    .map(({ userId }) => userId)
    .filter((id) => id !== session.userId)
    .slice(0, mostCandidates);
  await directory.getPrincipals(others);
  return others.map((userId) => ({
    userId,
    displayName: directory.displayNames.get(userId),
    email: directory.emails.get(userId),
    avatars: directory.avatars.get(userId),
  }));
}

async function search(query: string): Promise<Candidate[]> {
  const { hub, session, cache, directory } = services;
  if (hub.isOffline())
    return ((await cache.searchUsers(query)) ?? []).map((user) => ({ ...user, userId: user.principalId }));
  await session.whenSignedIn();
  const page = await hub.admin.getUsers({
    $Skip: 0,
    $Top: mostCandidates,
    $Search: encodeURIComponent(query.replace(/\p{Surrogate}/gu, '')),
    $SearchKeys: query && 'name,email',
    $Orderby: 'name',
  });
  return itemsOf(page).map((user) => {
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
