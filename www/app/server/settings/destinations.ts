import { LOG } from '../../core/log.ts';
import { stringifyError } from '../../core/utils/records.ts';
import { USER } from '../user/index.ts';
import { changeDestinations } from '../user/numbers/destinations.ts';
import type { CtiDeviceLabel } from '../services/account.ts';
import { entriesAtServer } from '../lost-answers.ts';
import { SERVICES } from '../services/index.ts';

/**
 * Sends changed destinations. Only one kind of call server takes several at once; elsewhere the first one is
 * edited.
 */
export function editDestinations(destinations: readonly object[]): Promise<unknown> | undefined {
  const edit = (destination: object) => changeDestinations(SERVICES.editDestinations(destination));
  if (USER.account.pbxType === 'KOLBREK_Q8820') return editAll(destinations.map(edit));
  const [first] = destinations;
  if (first) return edit(first);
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

const entries = entriesAtServer<{ id?: unknown; number?: string }>(
  () => USER.destinations,
  () => USER.getDestinations(true),
  ({ number }) => number,
);

export function addDestination(...values: Parameters<typeof SERVICES.addDestination>): Promise<unknown> {
  const number = values[3];
  const add = async () => ({ ...(await changeDestinations(SERVICES.addDestination(...values))), number });
  return entries.make({ number }, add);
}

export function removeDestination(id: number): Promise<unknown> {
  return entries.remove(id, changeDestinations(SERVICES.removeDestination(id)));
}

export function setCtiDeviceLabel(label: CtiDeviceLabel): Promise<unknown> {
  return SERVICES.setCtiDeviceLabel(label);
}
