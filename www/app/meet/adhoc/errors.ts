import { isAdhocConfForColocated } from '../../server/user/rights.ts';
import { isGone, says, tellServerError } from '../meets/failures.ts';
import { askForCredentials } from './credentials-dialog.ts';
import { onMeetEnded } from './list.ts';

/** Tells the user of a failed request. A start that fails has no id yet. */
export function handleError(err: unknown, meetId = ''): void {
  const lacksLogin =
    says(err, 500, 'zeb credentials invalid') || says(err, 412, 'zeb credentials not configured');
  if (isGone(err)) onMeetEnded({ meetId, err });
  else if (lacksLogin && isAdhocConfForColocated()) askForCredentials();
  else tellServerError(err);
}

/** The same for a `catch` that passes the failure on. */
export function failing(meetId?: string): (error: unknown) => never {
  return (error) => {
    handleError(error, meetId);
    throw error;
  };
}
