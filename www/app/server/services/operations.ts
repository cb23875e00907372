import { accountOperations } from './account.ts';
import { callOperations } from './calls.ts';
import { conferencingOperations } from './conferencing.ts';
import { directoryOperations } from './directory.ts';
import { statusOperations } from './status.ts';

export const operations = {
  ...accountOperations,
  ...callOperations,
  ...directoryOperations,
  ...statusOperations,
  ...conferencingOperations,
};
