import { get } from '../../../core/settings/lookup.ts';
import { build } from '../../../core/build.ts';
import { LOG } from '../../../core/log.ts';

/** The download server's files: the desktop client, and a description of it. */
export const CLOUD_SERVER_FILE_INFO = {
  installerName: 'dravixPC_client.msi',
  versionInfo: 'buildinfo.json',
};

/** The address where desktop clients look for a newer version. Testers may choose a staging server. */
export function isStagingUpdate(): string {
  const staging = get('pcClientUpdateFrom') === 'Staging';
  const address = staging ? `${get('stagingURL')}/` : build.settings.cloudServerUri;
  LOG.i('settings Download Server URL', address);
  return address;
}
