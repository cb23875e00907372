import { build } from '../../core/build.ts';
import { LOG } from '../../core/log.ts';
import { textAt } from '../../core/settings/lookup.ts';
import { settings } from '../../core/settings/tree.ts';
import { STORAGE } from '../../store/storage.ts';
import { getConfig } from './refresh.ts';

/**
 * The longest random delay, in seconds. It spreads the restarts of all clients, which hear of a new configuration at
 * once.
 */
const SPREAD_S = 120;

/** The version that is awaited or under way; 0 when there is none. */
let forcedVersion = 0;

const currentVersion = (): number => parseInt(textAt('general.config_version'), 10);

/** Fetches a configuration that has expired, or whose extended settings were unlocked on another day. */
export async function checkUpdate(): Promise<void> {
  if (settings.configDownloadDate === 0) {
    LOG.i('deployu', 'checkUpdate() the current configuration has expired - updating');
    return refresh();
  }
  const day = await STORAGE.getAdminSettings().catch(() => null);
  if (day === null || day === new Date().toDateString() || !(day || settings.settingsUnlocked)) return;
  LOG.i('deployu', 'checkUpdate() extended settings expired - re-downloading the configuration');
  await refresh();
}

/** The server has a configuration of this version; 0 asks for a refresh in any case. */
export function handleNotification(version: number): void {
  const current = currentVersion();
  if (version && current >= version) {
    LOG.i('deployu', `Notification received for force config - config remaining at version ${current}`);
    return;
  }
  if (forcedVersion && version <= forcedVersion) {
    LOG.i(
      'deployu',
      `Notification received for force config ${version}, already downloading ${forcedVersion}`,
    );
    return;
  }
  forcedVersion = version;
  const delay = Math.floor(Math.random() * (SPREAD_S + 1));
  LOG.i('deployu', `Updating the configuration from version ${current} to ${version} in ${delay}s`);
  setTimeout(() => void fetchForced(version), delay * 1000);
}

async function fetchForced(version: number): Promise<void> {
  const isThere = build.browser && version && currentVersion() >= version;
  if (isThere) LOG.i('deployu', `config remaining at version ${version}`);
  else await refresh();
  forcedVersion = 0;
}

async function refresh(): Promise<void> {
  // `getConfig` logs what went wrong. What is left undone is due at the next check.
  await getConfig().catch(() => {});
}
