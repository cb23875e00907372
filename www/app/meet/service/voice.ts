import { slots } from '../../core/slots.ts';
import { isSupported } from '../channels/sync.ts';
import { service } from './state.ts';

/** Keeps a native meeting from its voice during a telephone call: the two exclude each other. */
export function blockVoip(isBlocked: boolean): void {
  if (isSupported()) slots.PLATFORM_PLUGIN?.blockDavavaVoip(isBlocked);
}

export function isVoipActive(): boolean {
  return service.isVoipActive;
}
