import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { nullFunc } from '../../core/namespace.ts';
import { isMinServer } from '../../server/settings/versions/compare.ts';
import { within } from '../../core/utils/waiting.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { STORAGE } from '../../store/storage.ts';
import { restoreCauses, revertLeftOverLock } from './automatic.ts';
import { fetchCalCredentials, loadCalCredentials } from './calendar.ts';
import { fetchCurrentStatus, takeCurrent } from './current.ts';
import { allowDefaults, fetchStatuses, refreshMenu, syncStatuses } from './list.ts';
import { correctForwardStatusDestinations } from './repair.ts';
import { statuses } from './state.ts';

/** Timeout in ms: a slow server must not block the start. */
const ADMIN_SETTINGS_WAIT = 10_000;

/** Reads the statuses from the device. The server is asked only for what that lacks. */
export async function onStart(): Promise<void> {
  restoreCauses();
  try {
    // A failure of the calendar must not block the statuses.
    await loadCalCredentials().catch(nullFunc);
    statuses.list = await STORAGE.getStatuses().catch(() => fetchStatuses());
    const current = await STORAGE.getCurrentStatus().catch(nullFunc);
    if (current) takeCurrent(current);
    else await fetchCurrentStatus();
  } finally {
    if (isMinServer('9.3')) await askForAdminSettings();
  }
}

/**
 * Fetches the administrator's settings. On Windows the start waits for them, as they may turn the app into a phone
 * only, which has other screens.
 */
async function askForAdminSettings(): Promise<void> {
  const fetching = SETTINGS.fetchAdminSettings().catch(nullFunc);
  if (!build.win10 || kivo.app.launchedWithoutServer) return;
  await within(ADMIN_SETTINGS_WAIT, fetching).catch(nullFunc);
}

export async function startSync(): Promise<void> {
  LOG.i('SYNC', 'statusModel sync START');
  allowDefaults();
  try {
    await syncStatuses();
    // Only after the sync: a stale copy from the device would overwrite what was changed elsewhere.
    correctForwardStatusDestinations();
    await fetchCurrentStatus();
    await revertLeftOverLock();
    await fetchCalCredentials();
    LOG.i('SYNC', 'statusModel sync COMPLETED');
  } finally {
    refreshMenu();
  }
}
