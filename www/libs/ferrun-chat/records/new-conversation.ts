const mark = 'new:';

/** The temporary id of a conversation that is still to be made: its users, whatever their order. */
export const newConversationId = (userIds: readonly string[]): string =>
  mark + [...new Set(userIds)].sort().join();

export const isNewConversation = (conversationId: string): boolean => conversationId.startsWith(mark);

export const membersOfNew = (newId: string): string[] => newId.slice(mark.length).split(',');
