import { untilUserIsFree } from '../calls/last-call.ts';
import { COMMS } from '../server/http/index.ts';
import { showToast } from '../widgets/dialogs/ok-dialogs.ts';
import { build } from '../core/build.ts';
import { Locale } from '../core/locale.ts';
import { LOG } from '../core/log.ts';
import { pause, within } from '../core/utils/waiting.ts';

const HOUR = 3_600_000;
const TIME_LIMIT = 20_000;

/**
 * Tells the user once that a newer client has been published. The checks are spread out, as many pages are opened on
 * the same morning.
 */
export async function watchForUpdate(): Promise<void> {
  do await pause(Math.round(HOUR * (4 + 2 * Math.random())));
  while (!(await checkForUpdate()));
  await untilUserIsFree();
  showToast(Locale.S.UpdateAvailable, Locale.S.Dravix);
}

/** Whether another client is published than the one that runs. */
export async function checkForUpdate(): Promise<boolean> {
  try {
    const version = await within(TIME_LIMIT, publishedVersion());
    LOG.d('App', `checkForUpdate: version ${version}`);
    return typeof version === 'string' && version !== '' && version !== runningVersion();
  } catch (error) {
    LOG.i('App', `checkForUpdate failed: ${error}`);
    return false;
  }
}

async function publishedVersion(): Promise<unknown> {
  const request = COMMS.newRequest();
  const uncached = build.browser ? `?cacheoverride=${Math.random()}` : '';
  await COMMS.openXHR(request, 'GET', new URL(`version.json${uncached}`, location.href).href);
  await COMMS.sendXHR(request);
  if (request.status !== 200) throw new Error(`status ${request.status}`);
  return JSON.parse(request.responseText)?.version;
}

function runningVersion(): string {
  const { appVersionMajor, appVersionMinor, appVersionPoint, appVersionBuild, appVersionIncludeBuild } =
    build;
  const parts = [appVersionMajor, appVersionMinor, appVersionPoint];
  return [...parts, ...(appVersionIncludeBuild ? [appVersionBuild] : [])].join('.');
}
