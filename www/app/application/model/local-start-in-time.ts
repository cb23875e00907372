import { LOG } from '../../core/log.ts';
import { stringifyError } from '../../core/utils/records.ts';
import { executePromiseList } from '../../core/utils/steps.ts';
import { pause, within } from '../../core/utils/waiting.ts';
import { DATASTORE } from '../../store/datastore.ts';
import { localStart } from './start-steps.ts';

/** How long the database may take, and between the looks at it after that, in ms. */
const PATIENCE = 15_000;
const LOOKS = [5000, 10_000, 20_000];

/**
 * Has the models load what the device holds. iOS may take the database away from an app that is just starting: it is
 * then opened again, and the models load anew. If it stays open and the models still get nothing, the start goes on
 * without: the server has what is missing.
 */
export async function localStartInTime(clean: boolean): Promise<void> {
  const load = () => executePromiseList(false, localStart(clean));
  try {
    return await within(PATIENCE, load());
  } catch (error) {
    LOG.w('model', `The local start failed, looking at the database: ${stringifyError(error)}`);
  }
  for (const wait of LOOKS) {
    const wasConnected = DATASTORE.dbConnectionStatus();
    await pause(wait);
    if (wasConnected) continue;
    try {
      await DATASTORE.onStart(clean);
      await load();
      return LOG.i('model', 'The local start worked with the database open again');
    } catch (error) {
      LOG.w('model', `The local start failed again: ${stringifyError(error)}`);
    }
  }
}
