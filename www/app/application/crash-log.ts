import { send } from '../core/bus.ts';
import { LOG } from '../core/log.ts';
import { slots } from '../core/slots.ts';

/** The main view offers to send what the last crash has left. */
export async function checkForCrashLog(): Promise<void> {
  const hasLog = await slots.PLATFORM_PLUGIN?.checkForCrashLog();
  LOG.i('Crash', hasLog ? 'has crash log' : 'no crash log');
  if (hasLog) send('showCrashDialog');
}
