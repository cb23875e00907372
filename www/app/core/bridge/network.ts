import { kivo } from '../kivo.ts';
import { tryCall } from '../namespace.ts';
import { msSince } from '../utils/waiting.ts';
import { quendar } from './shell.ts';

/** State 0 is no network, 2 a connection. */
type NetworkCallback = (state: number, type: string) => void;

const waiting: NetworkCallback[] = [];

/** After so many ms, an answer counts as lost: the next who ask have the shell asked again. */
const PATIENCE = 5000;
let askedAt = 0;

export const network = {
  /** Calls that come while the shell is being asked share its answer. */
  getNetworkStatus(callback: NetworkCallback): void {
    waiting.push(callback);
    if (waiting.length > 1 && msSince(askedAt) < PATIENCE) return;
    askedAt = Date.now();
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
