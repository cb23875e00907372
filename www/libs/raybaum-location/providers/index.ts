import type { LocationProviderConfig } from '../model/records.ts';
import { IntradoLocationService } from './intrado.ts';
import { LISLocationService } from './lis.ts';
import type { Provider } from './provider.ts';
import { RedSkyLocationService } from './redsky.ts';

/**
 * The provider for a configuration. Undefined for an unknown type, as hosts are plain scripts and may pass
 * anything.
 */
export function providerFor(config: LocationProviderConfig | undefined): Provider | undefined {
  switch (config?.type) {
    case 'RedSky':
      return new RedSkyLocationService(config.params);
    case 'Intrado':
      return new IntradoLocationService(config.params);
    case 'LIS':
      return new LISLocationService(config.params);
    default:
      return undefined;
  }
}
