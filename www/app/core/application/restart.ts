import { DATASTORE } from '../../store/datastore.ts';
import { DialogUtils } from '../../views/widgets/dialog-utils.ts';
import { build } from '../build.ts';
import { kivo } from '../kivo.ts';
import { Locale } from '../locale.ts';
import { LOG } from '../log.ts';
import { slots } from '../slots.ts';

/** Loads the whole app anew, with a text once the user has read it. The next start gets the reason as its mode. */
export function restart(reason = '', text = '', title: string = Locale.S.DravixError): void {
  LOG.d('App', 'kivo.app.restart()');
  const send = () => {
    const command = reason ? `loadapp:${reason}` : 'loadapp';
    LOG.d('App', `kivo.app.restart() - ${command}`);
    kivo.nativeFunc(command);
  };
  if (text) DialogUtils.showToast(text, title, null, send);
  else send();
}

/** Empties the local store before, unless the data may stay. */
export async function cleanAndRestart(keepData = false): Promise<void> {
  if (build.platformCanClearCookies) {
    kivo.clearCaches(undefined);
    slots.PLATFORM_PLUGIN?.purgeNotifications();
  }
  try {
    await DATASTORE?.onStart(!keepData);
    LOG.d('App', 'cleanAndRestart -> DATASTORE clean finished');
  } catch (error) {
    // The store knows its owner: the next user finds it empty all the same.
    LOG.e('App', `cleanAndRestart -> the local store could not be emptied: ${error}`);
  }
  restart();
}
