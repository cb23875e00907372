const mark = 'new:';

/** Until the service has a conversation, it goes by the users with whom it is to be made. */
export const newConversationId = (userIds: readonly string[]): string => mark + userIds.join();

export const isNewConversation = (conversationId: string): boolean => conversationId.startsWith(mark);

export const membersOfNew = (newId: string): string[] => newId.slice(mark.length).split(',');
