import type { LocationProviderConfig } from '../model/records.ts';
import { IntradoLocationService } from './intrado.ts';
import { LISLocationService } from './lis.ts';
import type { Provider } from './provider.ts';
import { RedSkyLocationService } from './redsky.ts';

/** Hosts are plain scripts: a type that is none of the three has no provider. */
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
