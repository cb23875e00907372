import type { NetworkState } from '../../application/app.ts';
import { kivo } from '../../core/kivo.ts';
import { tryCall } from '../../core/namespace.ts';

type NetworkListener = (state: NetworkState, type: string) => void;

let listener: NetworkListener | undefined;

export const network = {
  /** With `askNow`, the listener hears of the present state too. */
  onNetworkStateChange(newListener: NetworkListener, askNow?: boolean): void {
    listener = newListener;
    if (askNow)
      kivo.getNetworkStatus((state, type) => network.networkStateChanged(state as NetworkState, type));
  },
  /** Called by the native part. */
  networkStateChanged(state: NetworkState, type: string): void {
    if (listener) tryCall(listener, state, type);
  },
};
