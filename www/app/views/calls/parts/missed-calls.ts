import { CALL_LOGS } from '../../../calls/history/index.ts';
import { build } from '../../../core/build.ts';
import { reportException } from '../../../core/namespace.ts';

/** A ringing call has left the screen: desktops ask at once whether it was missed. */
export function refreshMissedCalls(): void {
  if (build.win10 || build.osx) CALL_LOGS.fetchCallLogs('MISSED').catch(reportException);
}
