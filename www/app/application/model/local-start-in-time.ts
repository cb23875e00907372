import { LOG } from '../../core/log.ts';
import { reportException } from '../../core/namespace.ts';
import { pause, within } from '../../core/utils/waiting.ts';
import { DATASTORE } from '../../store/datastore.ts';

/** How long the database may take, and between the looks at it after that, in ms. */
const PATIENCE = 15_000;
const LOOKS = [5000, 10_000, 20_000];

/**
 * Has the models load what the device holds. iOS may take the database away from an app that is just starting: it is
 * then opened again, and the models load anew. If it stays open and the models still get nothing, the start goes on
 * without: the server has what is missing.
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
