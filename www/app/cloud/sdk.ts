import type { Ferrun } from '../../libs/ferrun-sdk.bundle/host.ts';
import { build } from '../core/build.ts';
import { SETTINGS } from '../server/settings/index.ts';

/** The cloud platform's SDK, set up for this app and its tenant. Its own script has put it on the window. */
export function cloudSdk(): Ferrun {
  const { ferrun } = globalThis as unknown as { ferrun: Ferrun };
  const { Config, AppInfo } = ferrun;
  const name = `dravix_${build.clientName}`;
  Config.appInfo ??= new AppInfo({
    correlationIdPrefix: name,
    app: { name, version: build.appVersion },
    enableAppHeader: true,
  });
  Config.cloud = SETTINGS.get('ferrunTenant');
  return ferrun;
}
