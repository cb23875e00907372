import type { MeetNews, ConferenceNews } from '../../meet/meets/news.ts';
import type { ChannelNews } from '../../meet/channels/state.ts';
import type { CategoryRecord, ChannelRecord } from '../../meet/channels/record.ts';
import type { Bare } from './index.ts';

/** Team channels, meets and conferences. */
export interface ChannelMessages {
  'davava-change': ChannelNews;
  /** A token of the service has ended, and another one is there. */
  expiredToken: Bare;
  tokenReset: Bare;
  /** The service has given another token than before. */
  channelTokenRenewed: Bare;

  // The service's page, of which a desktop has one for all channels
  showStreamPage: { show: boolean; channel?: ChannelRecord; el?: HTMLElement | null };
  hideStreamPage: Bare;
  removeStreamPage: Bare;
  channelChanged: { channel: ChannelRecord };
  /** The main view has hidden the page. */
  'close-channel': Bare;
  closeDeletedChannel: { channelId: string };
  updateDavavaSDKHeaderTitle: { headerTitle: string; channelId: string };
  /** What lay over the page is gone. */
  displayStream: Bare;

  // The service's views on phones
  davavaChatLoaded: { binderId: string };
  davavaChatFailed: { binderId: string };
  /** The button in the native meeting. */
  davavaMeetAddParticipants: { currentMeet: { meetId: string } };
  /** The native view below a channel’s page may lie elsewhere. */
  setUIFloatRegion: { showing: false; transitionFunc?: () => void; msg?: { channel: ChannelRecord } };

  // The editors
  /** The categories' editor has saved. */
  newCategory: Bare;
  removeCategoryButDontCommit: CategoryEdit;
  renameCategoryButDontCommit: CategoryEdit;
  renameCategoryBlur: CategoryEdit;
  showSpinner: Bare;
  hideSpinner: Bare;
  /** The drawer of categories covers the list of channels. */
  categoriesOpen: Bare;
  categoriesClose: Bare;

  'zeb-change': MeetNews;
  'zebcreate-change': ConferenceNews;
  /** The meeting screen comes or goes. */
  showMeetPage: { show: boolean };
  meetViewShowing: Bare;
  meetVisibilityChanged: { isVisible: boolean };
  /** The account may use meetings now, or no longer. */
  meetingsEnabledChange: { meetingsEnabled?: unknown };
  /** A conference was made, for the people of a call or not. */
  adhocMeetingCreationSuccessful: { inCallMeeting: boolean };
  /** A channel’s page has begun, and may have taken the focus from the search. */
  davavaChatStarted: Bare;
}

/** From the rows of the categories' editor, which saves them together. */
interface CategoryEdit {
  category: CategoryRecord;
  newCategoryName: string;
}
