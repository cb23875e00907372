import { isObject } from '../core/utils/records.ts';
import { pause } from '../core/utils/waiting.ts';
import { UnexpectedResponseError } from './errors.ts';

/** How long a server may take after its start to load its data, in ms. */
const LOADING_TIME = 10_000;

/**
 * Asks for a list that servers omit when it is empty. If there are `known` entries, the server is asked again before
 * they are given up, as it may only have started just now.
 */
export async function listOrEmpty<Entry>(
  ask: () => Promise<Entry[]>,
  known?: readonly unknown[] | null,
): Promise<Entry[]> {
  try {
    return await ask();
  } catch (error) {
    const isOmitted = error instanceof UnexpectedResponseError && isObject(Object(error.data).result);
    if (!isOmitted) throw error;
  }
  if (!known?.length) return [];
  await pause(LOADING_TIME);
  return listOrEmpty(ask);
}
