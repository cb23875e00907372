const mark = 'new:';

/** Until the service has a conversation, it goes by the users with whom it is to be made, in whatever order they come. */
export const newConversationId = (userIds: readonly string[]): string =>
  mark + [...new Set(userIds)].sort().join();

export const isNewConversation = (conversationId: string): boolean => conversationId.startsWith(mark);

export const membersOfNew = (newId: string): string[] => newId.slice(mark.length).split(',');
