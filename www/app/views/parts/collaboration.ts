import { CHATMODEL } from '../../chat/index.ts';
import type { ChatContent } from '../../items/chat/chat-content.ts';
import { neighbours, type Channel, type CloudStream } from '../../neighbours.ts';
import { getUserLogin } from '../../server/user/login.ts';
import { isBasicUser } from '../../server/user/rights.ts';
import type { Listed } from '../../store/contacts/rank.ts';
import type { ContactQuery } from '../../store/contacts/query.ts';

// What the inbox, the search and the pickers ask of conversations and channels.

export const usesCloud = (): boolean => !isBasicUser() && Boolean(neighbours.Ferrun?.getIsEnabled());

const shown = <Chat extends ChatContent>(chats?: Readonly<Record<string, Chat>>): Chat[] =>
  Object.values(chats ?? {}).filter((chat) => !chat.isHidden());

export const serverChats = async (): Promise<ChatContent[]> =>
  shown(await CHATMODEL.getConversationsSummary());

export const cloudChats = async (): Promise<ChatContent[]> =>
  shown(await neighbours.Ferrun?.getConversations(false));

export const cloudStreams = async (): Promise<CloudStream[]> =>
  shown(await neighbours.Ferrun?.getStreams(false));

export const teamChannels = async (): Promise<readonly Channel[]> =>
  (await neighbours.DAVAVA?.getChannelList()) ?? [];

/** Whether somebody other than the user is found. Nothing is marked in them. */
export function findsAnybody(query: ContactQuery, people: readonly (Listed & { login?: string })[]): boolean {
  return people.some((person) => person.login !== getUserLogin() && query.matches(person, true));
}

export function findsStream(text: string, stream: CloudStream): boolean {
  const { Ferrun } = neighbours;
  return Boolean(Ferrun && new Ferrun.FerrunStreamQuery(text).matches(stream));
}

export const findsChannel = (text: string, item: Channel): boolean =>
  Boolean(neighbours.DAVAVA?.channelQuery(text).matches({ item }));

export const findsMeeting = (text: string, item: object): boolean =>
  Boolean(neighbours.MEET_MODEL?.meetQuery(text).matches({ item }));
