import { nullFunc } from '../core/namespace.ts';
import { replaceStored, type StoredValues } from './storage.ts';

type Name = keyof StoredValues;

/** The save that was asked for last, by key, and the states that wait for theirs to begin. */
const lastSaves = new Map<Name, Promise<void>>();
const waiting = new Map<Name, StoredValues[Name]>();

/**
 * Replaces a model's stored state in one step, so that a crash leaves a whole one. One save runs at a time, and of the
 * waiting states only the newest is written. Settles once this state, or a newer one, is stored.
 */
export function keep<Key extends Name>(name: Key, state: StoredValues[Key]): Promise<void> {
  const isPlanned = waiting.has(name);
  waiting.set(name, state);
  if (!isPlanned) {
    const before = lastSaves.get(name)?.catch(nullFunc) ?? Promise.resolve();
    const save = before.then(() => saveWaiting(name));
    // The store logs a failure, and callers needn't wait: no unhandled rejection.
    save.catch(nullFunc);
    lastSaves.set(name, save);
  }
  return lastSaves.get(name)!;
}

function saveWaiting(name: Name): Promise<void> {
  const state = waiting.get(name);
  waiting.delete(name);
  return replaceStored(name, state);
}
