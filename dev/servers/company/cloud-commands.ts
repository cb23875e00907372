import type { Command } from '../cloud/cloud.ts';

/** A parameter with "?" is optional. Every command runs in a conversation. */
const command = (accountId: string, commandId: string, description: string, ...names: string[]): Command => ({
  commandId,
  accountId,
  description,
  parameters: ['conversationId', ...names].map((name) => ({
    parameterId: name.replace('?', ''),
    required: !name.endsWith('?'),
  })),
});

/** The platform's commands, and the company's own two. */
export const commandsOf = (accountId: string): Command[] => [
  command('*', 'invite', 'Invite a user', 'who'),
  command('*', 'join', 'Join the stream'),
  command('*', 'kick', 'Remove a user', 'who'),
  command('*', 'leave', 'Leave the stream'),
  command('*', 'rename', 'Rename the stream', 'name'),
  command('*', 'who', 'List the members'),
  command(accountId, 'remind', 'Remind a colleague', 'when?', 'who'),
  {
    ...command(accountId, 'ticket', 'Open a ticket with the help desk', 'workflow', 'queue', 'title'),
    referenceCommandId: 'workflow',
    referenceCommandParameters: [
      { parameterId: 'workflow', value: 'open-ticket' },
      { parameterId: 'queue', value: 'help desk' },
    ],
  },
];
