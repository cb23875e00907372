import { LOG } from '../../core/log.ts';
import { reportException } from '../../core/namespace.ts';
import { pause, within } from '../../core/utils/waiting.ts';
import { DATASTORE } from '../../store/datastore.ts';

/** How long the database may take, and between the looks at it after that, in ms. */
const PATIENCE = 15_000;
const LOOKS = [5000, 10_000, 20_000];

/**
 * Has the models load the stored data. iOS may close the database of an app that is just starting: then it is opened
 * again, and the models load anew. If it is open and they still get no answer, the start goes on without it, as the
 * server has all of it.
 */
export async function localStartInTime(load: () => Promise<unknown>, clean: boolean): Promise<void> {
  let loading = load();
  const hasLoaded = (time: number) =>
    within(time, loading).then(
      () => DATASTORE.dbConnectionStatus(),
      () => false,
    );
  if (await hasLoaded(PATIENCE)) return;
  LOG.w('model', 'The local start got nothing, looking at the database');
  for (const wait of LOOKS) {
    if (DATASTORE.dbConnectionStatus()) {
      if (await hasLoaded(wait)) return;
      continue;
    }
    await pause(wait);
    await DATASTORE.onStart(clean).catch(reportException);
    loading = load();
    if (await hasLoaded(PATIENCE)) return;
  }
}
