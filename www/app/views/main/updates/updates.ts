import { build } from '../../../core/build.ts';
import { post } from '../../../core/bus.ts';
import { LOG } from '../../../core/log.ts';
import { slots } from '../../../core/slots.ts';
import { compareVersionNumbers } from '../../../server/settings/versions/compare.ts';
import { SERVICES } from '../../../server/services/index.ts';
import { SETTINGS } from '../../../server/settings/index.ts';
import { settings } from '../../../core/settings/tree.ts';
import { CLOUD_SERVER_FILE_INFO } from '../../../server/settings/versions/update-server.ts';
import { USER } from '../../../server/user/index.ts';
import { msSince } from '../../../core/utils/waiting.ts';

const DAY = 86_400_000;

/** When the server last said which versions there are, in ms. */
let lastUpdateCheck = 0;

const currentVersion = () => [build.appVersionMajor, build.appVersionMinor, build.appVersionPoint].join('.');

/** Whether the version is newer than the client. Only its first three parts count. */
export function compareWithClientVersion(version: string): boolean {
  const parts = version.split('.').slice(0, 3).join('.');
  return compareVersionNumbers(parts, currentVersion()) > 0;
}

/** Looks for newer versions at the start, and then once a day when the user comes back. */
export async function checkDaily(): Promise<void> {
  if (msSince(lastUpdateCheck) <= DAY) return;
  if (build.win10) await checkForClientAndServerUpdates();
  else await checkForServerUpdate();
}

async function checkForServerUpdate(): Promise<void> {
  const version = await USER.getServerVersion(lastUpdateCheck > 0);
  if (version && version !== settings.previousServerVersion) {
    settings.previousServerVersion = version;
    await SETTINGS.save();
  }
  lastUpdateCheck = Date.now();
}

/** Looks for newer versions. Only a Windows desktop installs its updates itself. */
export async function checkForClientAndServerUpdates(): Promise<void> {
  await checkForServerUpdate();
  if (!build.win10) return;
  const isAllowed = await slots.PLATFORM_PLUGIN?.isAppUpdateAllowed();
  LOG.i('app', `isAppUpdateAllowed: ${isAllowed}`);
  if (!isAllowed) return;
  const usesCloud = USER.isCloudUpdateAllowed();
  const cloud = usesCloud ? (await SERVICES.getCloudVersion())?.version : undefined;
  if (usesCloud && !cloud) return;
  const offered = USER.versions?.version;
  if (isFromCloud(offered, cloud)) promptUpdateFromCloudServer(cloud);
  else if (offered && compareWithClientVersion(offered)) promptUpdateFromZamServer();
}

/** Whether the update comes from the cloud. The user's own server comes first, unless the cloud has a newer one. */
function isFromCloud(offered: string | undefined, cloud: string | undefined): cloud is string {
  if (!cloud || !compareWithClientVersion(cloud)) return false;
  return !offered || compareVersionNumbers(offered, cloud) < 0;
}

function promptUpdateFromZamServer(): void {
  const { version = '', url } = USER.versions ?? {};
  offer(version, url, `https://${SETTINGS.zamServer()}`);
}

function promptUpdateFromCloudServer(version: string): void {
  offer(version, CLOUD_SERVER_FILE_INFO.installerName, SETTINGS.isStagingUpdate());
}

function offer(newVersion: string, file: string | undefined, server: string): void {
  const fileUrl = installerAddress(file, server);
  if (!fileUrl) {
    LOG.w('app', `No update to ${newVersion}: its address does not lead to the server`);
    return;
  }
  LOG.i('app', `Client update from ${currentVersion()} to ${newVersion}`);
  post('clientUpdateAvailable', { currentVersion: currentVersion(), newVersion, fileUrl });
}

/**
 * The installer's address. What is installed comes from the server itself, whatever its text says, and only over TLS.
 */
export function installerAddress(file: string | undefined, server: string): string | undefined {
  if (!file || !URL.canParse(server) || !URL.canParse(file, server)) return undefined;
  const address = new URL(file, server);
  const isFromServer = address.protocol === 'https:' && address.origin === new URL(server).origin;
  return isFromServer && !address.username && !address.password ? address.href : undefined;
}
