import type { Message, Room } from './rooms.ts';

const embeddedMembers = 3;

const collection = (items: object[]) => ({ count: items.length, total: items.length, _embedded: { items } });

/** A message as the service returns it, with the parts that `$expand` names. */
export function expanded({ reactions, translations, ...message }: Message, expand: string) {
  const { conversationId, messageId } = message;
  const languageCode = /translation\(\$filter=languageCode eq '([^']*)'\)/.exec(expand)?.[1] ?? '';
  const body = translations?.get(languageCode);
  const _embedded = {
    ...(reactions.length &&
      expand.includes('reactions') && { reactions: { _embedded: { items: reactions } } }),
    ...(body && { translations: collection([{ conversationId, messageId, languageCode, body }]) }),
  };
  // The platform's own notices name what they lack, where other messages leave it out.
  const lacks = message.createdBy === 'system' && { fallbackText: null, tag: null, parentMessageId: null };
  return { ...lacks, ...message, ...(Object.keys(_embedded).length > 0 && { _embedded }) };
}

export const shown = (message: Message) => expanded(message, '');

/** A conversation as the service returns it, with its first members and its latest message. */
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
