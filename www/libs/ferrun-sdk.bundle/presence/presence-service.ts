/*
 * Reads and sets the presence of principals. Lookups of several principals end in
 * `getPresentities`, which joins the ids into one text and calls `send` itself.
 * `getPresentitiesBy` starts from records already at hand, reduces them to their ids and takes the
 * same path.
 */
import { send, topicClient } from '../runtime/client.ts';
import type { Params } from '../runtime/table.ts';
import { Utils, type ItemCollection } from '../runtime/utils.ts';
import { common } from './presence-service.g.ts';

/** A principal with its presence. */
export interface Presentity {
  principalId: string;
  [field: string]: unknown;
}

interface PresenceCalls {
  getPresentity: { result: Presentity };
  /** Sets the user's own presence. */
  updatePresentity: { body: { status: string; reason?: string }; result: Presentity };
}

/**
 * Taken out of the table so that the base class is typed without it, and the method below can
 * accept `items` as an array.
 */
const { getPresentities, ...rows } = common;

export class PresenceService extends topicClient<typeof rows, PresenceCalls>(
  'Presence',
  'platform-api-presence',
  rows,
) {
  /** `items` are the ids of the principals. */
  async getPresentities(
    params: Omit<Params<typeof getPresentities>, 'items'> & { items?: readonly string[] },
  ): Promise<ItemCollection<Presentity>> {
    const items = params.items ? params.items.join(',') : undefined;
    // `items` comes after the spread, so the joined text replaces the array: ['a', 'b'] is sent as
    // "a,b".
    const { body } = await send(this, 'getPresentities', getPresentities, { ...params, items });
    return body as ItemCollection<Presentity>;
  }

  /** Requests the presence again for the given records. */
  getPresentitiesBy(params: { presentities?: Presentity[]; collection?: ItemCollection<Presentity> }) {
    return this.getPresentities({ items: this.extractIds(this.extractPresentities(params)) });
  }

  extractPresentities({
    presentities,
    collection,
  }: {
    presentities?: Presentity[];
    collection?: ItemCollection<Presentity>;
  }): Presentity[] {
    // `presentities` wins even if it is an empty array; the collection is read only if the list is
    // null or undefined.
    return presentities ?? Utils.getItemsFromCollection(collection);
  }

  extractIds(presentities: Presentity[]): string[] {
    return presentities.map(({ principalId }) => principalId);
  }
}
