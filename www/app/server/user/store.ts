import { STORAGE } from '../../store/storage.ts';

type Name = 'Features' | 'UserContact' | 'AccountInfo' | 'Destinations' | 'ServerVersion';
type Setters = { [Each in Name as `set${Each}`]: (value: unknown) => Promise<unknown> };

/** The last change of each. */
const last: Partial<Record<Name, Promise<void>>> = {};

/** Replaces the device's copy, for a start without the server. Nobody waits for it, and the store logs its own failures. */
export function store(name: Name, value: unknown): void {
  last[name] = (last[name] ?? Promise.resolve()).then(() => replace(name, value)).catch(() => {});
}

/** The app may end at any moment: the old copy stays until the new one takes its place. */
async function replace(name: Name, value: unknown): Promise<void> {
  // Of a longer list, a shorter one would leave the end.
  if (
    name === 'Destinations' &&
    Array.isArray(value) &&
    (await STORAGE.getDestinations()).length > value.length
  ) {
    await STORAGE.clearDestinations();
  }
  await (STORAGE as Setters)[`set${name}`](value);
}
