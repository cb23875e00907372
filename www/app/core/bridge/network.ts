import { kivo } from '../kivo.ts';
import { tryCall } from '../namespace.ts';
import { quendar } from './shell.ts';

/** State 0 is no network, 2 a connection. */
type NetworkCallback = (state: number, type: string) => void;

const waiting: NetworkCallback[] = [];

/** After so many ms, an answer counts as lost. The page itself then says whether it has a network. */
const PATIENCE = 5000;
let patience: ReturnType<typeof setTimeout> | undefined;

export const network = {
  /** Calls that come while the shell is being asked share its answer. */
  getNetworkStatus(callback: NetworkCallback): void {
    if (waiting.push(callback) > 1) return;
    patience = setTimeout(() => network.cbNetworkStatus(navigator.onLine ? 2 : 0, ''), PATIENCE);
    try {
      kivo.sendGetNetworkStatus();
    } catch (error) {
      clearTimeout(patience);
      waiting.length = 0;
      throw error;
    }
  },
  sendGetNetworkStatus: (): void => quendar().getNetworkStatus(),
  cbNetworkStatus(state: number, type: string): void {
    clearTimeout(patience);
    for (const callback of waiting.splice(0)) tryCall(callback, state, type);
  },
};
