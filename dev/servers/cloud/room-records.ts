import type { Message, Room } from './rooms.ts';

const embeddedMembers = 10;

/** A message as the service returns it. */
export const shown = ({ reactions, ...message }: Message) =>
  reactions.length
    ? {
        ...message,
        _embedded: {
          reactions: { count: reactions.length, total: reactions.length, _embedded: { items: reactions } },
        },
      }
    : message;

/** A conversation as the service returns it, with its first members and its newest message. */
export function conversationOf({ record, members, messages }: Room) {
  const first = [...members.values()].slice(0, embeddedMembers);
  const self = `/2017-09-01/conversations/${record.conversationId}`;
  const embedded = (items: object[], total: number, name: string) => ({
    count: items.length,
    total,
    _embedded: { items },
    _links: {
      self: `${self}/${name}`,
      ...(name === 'participants' && total > items.length && { next: `${self}/${name}` }),
    },
  });
  return {
    ...record,
    _embedded: {
      participants: embedded(first, members.size, 'participants'),
      messages: embedded(messages.slice(-1).map(shown), messages.length, 'messages'),
    },
  };
}
