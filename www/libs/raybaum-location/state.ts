import { BehaviorSubject } from 'rxjs';
import type { FqdnInfo, NetworkConnection } from './helper/network.ts';
import { LocationScreen, type HostProduct } from './model/constants.ts';
import type { LocationError } from './model/records.ts';
import type { Provider } from './providers/provider.ts';

/** The state that the indicator sets and the screen shows. The location itself is in `current.ts`. */
class AppStateService {
  readonly currentNetwork$ = new BehaviorSubject<NetworkConnection | undefined>(undefined);
  readonly fqdnInfo$ = new BehaviorSubject<FqdnInfo | undefined>(undefined);
  readonly currentError$ = new BehaviorSubject<LocationError | undefined>(undefined);
  readonly currentScreen$ = new BehaviorSubject<LocationScreen>(LocationScreen.GettingSavedLocation);
  readonly configUpdated$ = new BehaviorSubject(false);
  /** Whether this is a virtual desktop. It has no helper, so the user enters the address by hand. */
  isVirtualEnv = false;
  hostName: HostProduct | undefined;
  /** A new one for each configuration, so that nothing is left of the last one. */
  provider: Provider | undefined;
}

export const state = new AppStateService();
