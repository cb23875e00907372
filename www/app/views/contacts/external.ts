import { dialStringForLog } from '../../core/text/dialled.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { alt } from '../../core/tracing/usage-metrics.ts';
import type { JSView } from '../../core/view/view.ts';
import { CONTACTS } from '../../store/contacts/index.ts';
import { SEARCH_FAILED, SEARCH_PENDING } from '../../store/contacts/external.ts';
import { ListTab, type Found, type TabInit } from './list-tab.ts';

/** Whoever the server finds in the directories of other companies. */
export function viewexternalcontacts(view: JSView, init: TabInit): void {
  new ListTab(view, init, {
    name: 'externals',
    label: Locale.S.External,
    changes: CONTACTS.EXTERNAL_CHANGE_MESSAGE,
    find,
    onOpen: () => kivo.logCheckpoint(alt.checkpoint.ViewPersonalContacts),
  });
}

function find(text: string): Found {
  LOG.d('contacts', `Get external contacts list with search string: ${dialStringForLog(text)}`);
  const { RequestQuery, LoadingDeviceContacts, SearchError, SearchLimitExceeded, NoResults } = Locale.S;
  // Only the open tab searches, so the server may be asked.
  const found = CONTACTS.getExternalContacts(text, 0, true);
  if (!text) return { people: [], reason: RequestQuery };
  if (typeof found !== 'number') return { people: found, reason: NoResults };
  if (found === SEARCH_PENDING) return { people: [], reason: LoadingDeviceContacts, isWaiting: true };
  if (found === SEARCH_FAILED) return { people: [], reason: SearchError, icon: 'error' };
  return { people: [], reason: SearchLimitExceeded };
}
