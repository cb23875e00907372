import type { Ferrun } from '../../ferrun-sdk.bundle/host.ts';
import { Config } from '../sdk/index.ts';

/** The host's configuration of the SDK where the page has one, else the library's own. */
export const getSdkConfig = (): typeof Config => (globalThis as { ferrun?: Ferrun }).ferrun?.Config ?? Config;

/** Has the library's clients use the host's tokens, transport and channel from now on. */
export function adoptHostConfig(): void {
  const { cloud, notifications, appInfo, storage, authentication, httpService } = getSdkConfig();
  // The transport comes last: assigning `authentication` replaces it.
  Object.assign(Config, { cloud, notifications, appInfo, storage, authentication, httpService });
}
