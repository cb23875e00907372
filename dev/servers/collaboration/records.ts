import { fullName, personPart, type Channel, type Member } from '../company/channels.ts';
import type { Person } from '../company/people.ts';
import { parse, Refusal, type Incoming } from '../front/messages.ts';

/** People's addresses stand as they have typed them, and not as in the company's directory. */
export function userRecord(person: Person, origin: string): object {
  const { id, unique_id } = personPart(person);
  return {
    id,
    unique_id: unique_id.toUpperCase(),
    name: fullName(person),
    picture_uri: `${origin}/svc/pictures/${person.login}`,
  };
}

/**
 * The channel as a member sees it. Numbers, times and ids are written in mixed forms, and null stands for missing
 * values and defaults.
 */
export function binderRecord(channel: Channel, reader: Member, origin: string): object {
  return {
    id: channel.id,
    name: channel.name,
    thumbnail_uri: `${origin}/svc/covers/${channel.id}/${channel.covers}`,
    status: reader.isOwner ? null : reader.status,
    unread_feeds: reader.unread ? String(reader.unread) : null,
    updated_time: String(channel.updated),
    last_feed: channel.feeds.at(-1),
    users: channel.members.map(({ person, isOwner, status, since }) => ({
      user: userRecord(person, origin),
      type: isOwner ? 'BOARD_OWNER' : 'BOARD_READ_WRITE',
      status,
      created_time: String(since),
    })),
  };
}

export function nameIn({ body }: Incoming): string {
  const name = parse<{ name?: unknown } | null>(body)?.name;
  if (typeof name !== 'string' || !name.trim()) throw new Refusal(400, 'The name is missing');
  return name;
}
