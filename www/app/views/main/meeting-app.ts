import { send } from '../../core/bus.ts';
import { isMinServer } from '../../server/settings/versions/compare.ts';
import { MEETAPP_MODEL } from '../../meet/app-launch/launch.ts';
import { user } from '../../server/user/state.ts';
import type { PageRequest } from './main-view.ts';
import { meetings } from '../../server/user/meeting-app.ts';

export function hasMeetingApp(): boolean {
  const { ferrunGuid, vorlundMeetingFlag } = user.account;
  return Boolean(ferrunGuid && vorlundMeetingFlag);
}

/** Opens the meetings app with its own first page. */
export function openMeetingApp(): void {
  MEETAPP_MODEL.startMeet({ type: 'home' });
}

/** Opens the meetings app in place of the page for conferences, where the account has it. */
export function takesMeetingApp({ pageName, isMeeting }: PageRequest): boolean {
  if (!['zebcreate', 'conference'].includes(pageName)) return false;
  if (!hasMeetingApp() && !meetings.isActivated) return false;
  if (isMinServer('9.7')) {
    if (!isMeeting || !user.account.ferrunGuid) return false;
    send('showPage', { pageName: 'notifications' });
  }
  meetings.isActivated = true;
  openMeetingApp();
  return true;
}
