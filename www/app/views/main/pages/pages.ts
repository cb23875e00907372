import { Locale, type TextKey } from '../../../core/locale.ts';
import { METRICS } from '../../../core/view/metrics.ts';
import type { InitOf } from '../../../application/screens.ts';
import type { SettingsInit } from '../../settings/view.ts';
import { user } from '../../../server/user/state.ts';

/** The pages of the main area, each with the text that is its title. A page's name is also that of its view. */
const titles = {
  notifications: () => Locale.S[METRICS.STATIC_LAYOUT ? 'Inbox' : 'Home'],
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
} satisfies Record<string, TextKey | (() => string)>;

type Titled = keyof typeof titles;

/** A page of the main area, and its first record, which may be missing where it needs no field. */
export type MainPage =
  | { [Name in Exclude<Titled, 'settings'>]: PageOf<Name, InitOf<Name>> }[Exclude<Titled, 'settings'>]
  | PageOf<'settings', SettingsInit>
  // The menu's names for a conference, and for what is no page.
  | PageOf<'conference', InitOf<'zebcreate'>>
  | PageOf<'central' | 'conferencedisabled' | 'leftMenu', object>;

type PageOf<Name, Init> = { pageName: Name } & (object extends Init
  ? { initMsg?: Init | undefined }
  : { initMsg: Init });

/** The title of the page of ring groups. Call servers have their own words for it. */
function ringGroupTitle(): TextKey {
  const { pbxType } = user.account;
  if (pbxType === 'KOLBREK_Q8820') return 'HuntGroup';
  return pbxType === 'KOLBREK_TQ_SEVEN' ? 'HuntGroups' : 'RingGroups';
}

/** The title of a page; none if the page doesn't exist. */
export function titleOf(page: string): string | undefined {
  const title = Object.hasOwn(titles, page) ? titles[page as Titled] : undefined;
  return typeof title === 'string' ? Locale.S[title] : title?.();
}
