import { Deferred } from '../../core/deferred.ts';
import type { DynamicStatus } from './record.ts';

export const statuses = {
  list: [] as DynamicStatus[],
  current: null as DynamicStatus | null,
  /** The one before, if another device has changed it. */
  previous: null as DynamicStatus | null,
  /** Settled once there is a current one, from the device or from the server. */
  currentIsKnown: new Deferred(),
};

export function getStatusById(status: DynamicStatus | number | string | undefined): DynamicStatus | null {
  const id = Number.parseInt(String(typeof status === 'object' ? status?.id : status));
  return statuses.list.find((each) => each.id === id) ?? null;
}

/** Puts a newer record in the place of that with the id. */
export function replaceInList(id: number | undefined, status: DynamicStatus): void {
  const place = statuses.list.findIndex((each) => each.id === id);
  if (place >= 0) statuses.list[place] = status;
}
