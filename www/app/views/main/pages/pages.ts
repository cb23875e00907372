import { Locale, type TextKey } from '../../../core/locale.ts';
import { user } from '../../../server/user/state.ts';

/** The pages of the main area, each with the text that is its title. A page's name is also that of its view. */
const titles: Record<string, TextKey | (() => string)> = {
  notifications: 'Inbox',
  phonevoicemail: 'Voicemail',
  phonecallhistory: 'Phone',
  chat: 'Chat',
  contacts: 'Contacts',
  manageStatus: 'ManageStatus',
  locations: 'Locations',
  schedules: 'Schedules',
  ringgroup: () => Locale.S[ringGroupTitle()],
  settings: 'Settings',
  searchAll: 'SearchAll',
  davavahome: 'Davava',
  davavazebmeet: 'DavavaTeamHeader',
  zebcreate: 'ConferenceAdHoc',
  browserjssdk: () => 'Streams',
  campaign: 'Dravix',
  adhocConferenceDialog: 'NewAdhocMeet',
  quillo: 'Messages',
};

/** Call servers have their own words for it. */
function ringGroupTitle(): TextKey {
  const { pbxType } = user.account;
  if (pbxType === 'KOLBREK_Q8820') return 'HuntGroup';
  return pbxType === 'KOLBREK_TQ_SEVEN' ? 'HuntGroups' : 'RingGroups';
}

/** None for a page that doesn't exist. */
export function titleOf(page: string): string | undefined {
  const title = Object.hasOwn(titles, page) ? titles[page] : undefined;
  return typeof title === 'string' ? Locale.S[title] : title?.();
}
