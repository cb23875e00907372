import { LOG } from '../../../core/log.ts';
import { pause } from '../../../core/utils/waiting.ts';
import { RAYBAUM } from '../../../e911/index.ts';
import { SERVICES } from '../../../server/services/index.ts';
import { isRayBaumActivated } from '../../../server/user/gates.ts';

const LAUNCH_CHECKS = 10;
const CHECK_EVERY = 1000;

const request = () => SERVICES.getNetworkHelperLogs().catch(() => undefined);

/** The log of the network helper. If that doesn't answer, it is started, once. */
export async function gatherHelperLogs(signal: AbortSignal): Promise<string | undefined> {
  if (!isRayBaumActivated()) return undefined;
  LOG.d('App', 'Capture Network Helper Logs');
  let logs = await request();
  signal.throwIfAborted();
  if (!logs) {
    await launchHelper(signal);
    logs = await request();
  }
  LOG.d('settings', `Network Helper Logs length: ${logs?.length ?? 0}`);
  return logs;
}

async function launchHelper(signal: AbortSignal): Promise<void> {
  RAYBAUM.launchNetworkHelper();
  let checks = 0;
  do await pause(CHECK_EVERY, signal);
  while (++checks < LAUNCH_CHECKS && !RAYBAUM.isNetworkHelperLaunched());
  LOG.d('App', `Network Helper is launched; Network Helper launch Checks: ${checks}`);
}
