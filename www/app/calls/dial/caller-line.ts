import { STATUS } from '../../presence/status/index.ts';
import { USER } from '../../server/user/index.ts';

/** The number that the current status shows to those who are called, as long as it is still one of the user's. */
export function getCLINumber(): string {
  const wanted = STATUS.getCurrentStatus()?.cliNumber;
  return USER.getCLIList().find(({ cliNumber }) => cliNumber === wanted)?.cliNumber ?? '';
}
