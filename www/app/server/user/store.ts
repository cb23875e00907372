import { STORAGE } from '../../store/storage.ts';

type Name = 'Features' | 'UserContact' | 'AccountInfo' | 'Destinations' | 'ServerVersion';
type Setters = { [Each in Name as `set${Each}`]: (value: unknown) => Promise<unknown> };

/** The last write of each value. */
const last: Partial<Record<Name, Promise<void>>> = {};

/** Replaces the stored value, for starts without the server. Nobody has to wait, as the store logs its own failures. */
export function store(name: Name, value: unknown): void {
  last[name] = (last[name] ?? Promise.resolve()).then(() => replace(name, value)).catch(() => {});
}

/** Replaces the stored value without a moment in which there is none, as the app may end at any time. */
async function replace(name: Name, value: unknown): Promise<void> {
  // Cleared only if the list becomes shorter: the end of the old one would otherwise stay.
  if (
    name === 'Destinations' &&
    Array.isArray(value) &&
    (await STORAGE.getDestinations()).length > value.length
  ) {
    await STORAGE.clearDestinations();
  }
  await (STORAGE as Setters)[`set${name}`](value);
}
