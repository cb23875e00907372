import { STORAGE } from '../../store/storage.ts';

type Name = 'Features' | 'UserContact' | 'AccountInfo' | 'Destinations' | 'ServerVersion';

/**
 * Replaces the device's copy, for a start without the server. Nobody waits for it, and the store logs its own
 * failures. Clearing comes first since a shorter list would leave the end of the longer one.
 */
export function store(name: Name, value: any): void {
  STORAGE[`clear${name}`]().catch(() => {});
  STORAGE[`set${name}`](value).catch(() => {});
}
