import { BehaviorSubject } from 'rxjs';
import type { FqdnInfo, NetworkConnection } from './helper/network.ts';
import { LocationScreen, type HostProduct } from './model/constants.ts';
import type { LocationError } from './model/records.ts';
import type { Provider } from './providers/provider.ts';

/** What the indicator fills in and the screen shows. The location itself is in `current.ts`. */
class AppStateService {
  readonly currentNetwork$ = new BehaviorSubject<NetworkConnection | undefined>(undefined);
  readonly fqdnInfo$ = new BehaviorSubject<FqdnInfo | undefined>(undefined);
  readonly currentError$ = new BehaviorSubject<LocationError | undefined>(undefined);
  readonly currentScreen$ = new BehaviorSubject<LocationScreen>(LocationScreen.GettingSavedLocation);
  readonly configUpdated$ = new BehaviorSubject(false);
  /** A virtual desktop has no helper: its user keeps the address by hand. */
  isVirtualEnv = false;
  hostName: HostProduct | undefined;
  /** Made anew from each configuration, so that nothing of the last one lives on. */
  provider: Provider | undefined;
}

export const state = new AppStateService();
