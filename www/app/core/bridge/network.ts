import { kivo } from '../kivo.ts';
import { tryCall } from '../namespace.ts';
import { quendar } from './shell.ts';

/** State 0 is no network, 2 a connection. */
type NetworkCallback = (state: number, type: string) => void;

const waiting: NetworkCallback[] = [];

export const network = {
  /** Calls that come while the shell is being asked share its answer. */
  getNetworkStatus(callback: NetworkCallback): void {
    if (waiting.push(callback) > 1) return;
    try {
      kivo.sendGetNetworkStatus();
    } catch (error) {
      waiting.length = 0;
      throw error;
    }
  },
  sendGetNetworkStatus: (): void => quendar().getNetworkStatus(),
  cbNetworkStatus(state: number, type: string): void {
    for (const callback of waiting.splice(0)) tryCall(callback, state, type);
  },
};
