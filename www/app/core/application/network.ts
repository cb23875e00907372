import { neighbours } from '../../neighbours.ts';
import { build } from '../build.ts';
import { slots } from '../slots.ts';
import type { NetworkState } from './app.ts';

/** Nobody asks for the present state: the first report comes when there is one. */
export function followNetwork(): void {
  const report = (state: NetworkState) => neighbours.onNetworkStateChange?.(state);
  if (build.browser) {
    window.addEventListener('online', () => report(2));
    window.addEventListener('offline', () => report(0));
  } else {
    slots.PLATFORM_PLUGIN?.onNetworkStateChange(report);
  }
}
