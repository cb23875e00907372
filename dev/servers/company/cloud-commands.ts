import type { Command } from '../cloud/cloud.ts';

/** A command that runs in a conversation. A name with "?" is an optional parameter. */
const command = (accountId: string, commandId: string, description: string, ...names: string[]): Command => ({
  commandId,
  accountId,
  description,
  parameters: ['conversationId', ...names].map((name) => ({
    parameterId: name.replace('?', ''),
    required: !name.endsWith('?'),
  })),
});

/** The platform's commands and two of the company's own. */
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
