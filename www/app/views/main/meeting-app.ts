import { Messenger } from '../../core/bus.ts';
import { Locale } from '../../core/locale.ts';
import { isMinServer } from '../../core/utils/versions.ts';
import { neighbours } from '../../neighbours.ts';
import { user } from '../../server/user/state.ts';
import type { PageMessage } from '../menu/entries.ts';
import { DialogUtils } from '../../widgets/dialog-utils.ts';
import { meetings } from '../../server/user/meeting-app.ts';

export function hasMeetingApp(): boolean {
  const { ferrunGuid, vorlundMeetingFlag } = user.account;
  return neighbours.MEETAPP_MODEL !== null && Boolean(ferrunGuid && vorlundMeetingFlag);
}

/** With its own first page. */
export function openMeetingApp(): void {
  neighbours.MEETAPP_MODEL?.startMeet({ type: 'home' });
}

/** Opens the meetings app in place of the page for conferences, where the account has it. */
export function takesMeetingApp({ pageName, isMeeting }: PageMessage): boolean {
  if (!['zebcreate', 'conference'].includes(pageName)) return false;
  if (!neighbours.MEETAPP_MODEL || !(hasMeetingApp() || meetings.isActivated)) return false;
  if (isMinServer('9.7')) {
    if (!isMeeting || !user.account.ferrunGuid) return false;
    DialogUtils.autoDismissToast(Locale.S.MeetAppLaunch);
    Messenger.sendBroadcastMessage({ name: 'showPage', pageName: 'notifications' });
  }
  meetings.isActivated = true;
  openMeetingApp();
  return true;
}
