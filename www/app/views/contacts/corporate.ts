import { dialStringForLog } from '../../core/text/dialled.ts';
import { on } from '../../core/bus.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { alt } from '../../core/tracing/usage-metrics.ts';
import type { JSView } from '../../core/view/view.ts';
import { settings } from '../../core/settings/tree.ts';
import { CONTACTS } from '../../store/contacts/index.ts';
import { button } from '../../widgets/button.ts';
import { ListTab, type TabInit } from './list-tab.ts';

/** How far the directory is. */
type Progress = 'fetching' | 'failed' | 'done';

/** All colleagues. */
export function viewcorpcontacts(view: JSView, init: TabInit): void {
  const { frame } = new ListTab(view, init, {
    name: 'corporate',
    label: Locale.S.Corporate,
    changes: CONTACTS.CHANGE_MESSAGE,
    observer: 'mainList',
    find(text) {
      LOG.d('contacts', `Get contacts list with search string: ${dialStringForLog(text)}`);
      settings.corpSearchString = text;
      return { people: CONTACTS.getContacts(text), reason: text && Locale.S.NoResults };
    },
    onOpen: () => kivo.logCheckpoint(alt.checkpoint.ViewCorpContact),
  });

  const show = (progress: Progress) => {
    const { FetchingCorpContacts, ClickToRefreshCorpContacts } = Locale.S;
    const hasFailed = progress === 'failed';
    frame.notice.hidden = progress === 'done';
    frame.noticeText.textContent = hasFailed ? ClickToRefreshCorpContacts : FetchingCorpContacts;
    frame.spinner.hidden = hasFailed;
    refresh.wrapper.hidden = !hasFailed;
  };
  const refresh = new button(Locale.S.Refresh, 'refresh', frame.notice, () => {
    LOG.i('corpcontacts', 'User clicked refresh contacts button, refreshing now...');
    CONTACTS.showRefreshButton(false);
    CONTACTS.refreshContacts();
    show('fetching');
  });
  const follow = ({ type }: { type?: string }) => {
    if (type === CONTACTS.SYNC_COMPLETED) show('done');
    else if (type === CONTACTS.SYNC_FAILED) show('failed');
  };
  on(CONTACTS.CHANGE_MESSAGE, follow, view.signal);
  show(progressNow());
  view.signal.addEventListener('abort', () => (settings.corpSearchString = ''));
}

function progressNow(): Progress {
  if (CONTACTS.isSyncDone() || kivo.app.launchedWithoutServer) return 'done';
  return CONTACTS.showRefreshButton() ? 'failed' : 'fetching';
}
