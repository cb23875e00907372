import { CALL_LOGS } from '../../../calls/history/index.ts';
import { build } from '../../../core/build.ts';
import { reportException } from '../../../core/namespace.ts';

/** Has a desktop ask at once whether the ringing call that has left the screen was missed. */
export function refreshMissedCalls(): void {
  if (build.win10 || build.osx) CALL_LOGS.fetchCallLogs('MISSED').catch(reportException);
}
