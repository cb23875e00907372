import { slots } from '../../core/slots.ts';
import { isSupported } from '../channels/sync.ts';
import { service } from './state.ts';

/** A telephone call and the voice of a native meeting exclude each other. */
export function blockVoip(isBlocked: boolean): void {
  if (isSupported()) slots.PLATFORM_PLUGIN?.blockDavavaVoip(isBlocked);
}

export function isVoipActive(): boolean {
  return service.isVoipActive;
}
