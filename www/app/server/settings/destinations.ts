import { LOG } from '../../core/log.ts';
import { stringifyError } from '../../core/utils/records.ts';
import { neighbours } from '../../neighbours.ts';

/** Only one kind of call server takes more than one destination; elsewhere the first of the list is edited. */
export function editDestinations(destinations: readonly unknown[]): Promise<unknown> | undefined {
  const edit = (destination: unknown) => neighbours.SERVICES!.editDestinations(destination);
  if (neighbours.USER?.account?.pbxType === 'KOLBREK_Q8820') return editAll(destinations.map(edit));
  if (destinations.length) return edit(destinations[0]);
  LOG.e('settingsModel', 'editDestinations() without a destination');
  return undefined;
}

async function editAll(edits: Promise<unknown>[]): Promise<unknown[]> {
  try {
    const results = await Promise.all(edits);
    LOG.d('settingsModel', 'destinations updated successfully');
    return results;
  } catch (error) {
    LOG.e('settingsModel', `failed to update destinations ${stringifyError(error)}`);
    throw error;
  }
}

export function addDestination(...values: unknown[]): Promise<unknown> {
  return neighbours.SERVICES!.addDestination(...values);
}

export function removeDestination(id: unknown): Promise<unknown> {
  return neighbours.SERVICES!.removeDestination(id);
}

export function setCtiDeviceLabel(label: unknown): Promise<unknown> {
  return neighbours.SERVICES!.setCtiDeviceLabel(label);
}
