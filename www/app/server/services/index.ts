import { accountOperations } from './account.ts';
import { callOperations } from './calls.ts';
import { conferencingOperations } from './conferencing.ts';
import { directoryOperations } from './directory.ts';
import { statusOperations } from './status.ts';

/** Everything that the client service server can be asked for. */
export const SERVICES = {
  ...accountOperations,
  ...callOperations,
  ...directoryOperations,
  ...statusOperations,
  ...conferencingOperations,
};
