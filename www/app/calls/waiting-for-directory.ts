import { kivo } from '../core/kivo.ts';
import { user } from '../server/user/state.ts';
import { CONTACTS } from '../store/contacts/index.ts';

/** On a KOLBREK_Q8820 only the directory says which numbers are unpublished: before it has loaded, none is shown. */
export function isWaitingForDirectory(): boolean {
  return (
    user.account.pbxType === 'KOLBREK_Q8820' && !CONTACTS.isSyncDone() && !kivo.app.launchedWithoutServer
  );
}
