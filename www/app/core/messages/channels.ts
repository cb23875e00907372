import type { MeetNews, ConferenceNews } from '../../meet/meets/news.ts';
import type { ChannelNews } from '../../meet/channels/state.ts';
import type { CategoryRecord, ChannelRecord } from '../../meet/channels/record.ts';
import type { Bare } from './index.ts';

/** Team channels, meets and conferences. */
export interface ChannelMessages {
  'davava-change': ChannelNews;
  /** One of the service's tokens has expired, or a new one is there. */
  expiredToken: Bare;
  tokenReset: Bare;
  /** The service has renewed its token, and the new one is different. */
  channelTokenRenewed: Bare;

  // The service's page, of which a desktop has one for all channels
  showStreamPage: { show: boolean; channel?: ChannelRecord; el?: HTMLElement | null };
  hideStreamPage: Bare;
  removeStreamPage: Bare;
  channelChanged: { channel: ChannelRecord };
  /** The main view has hidden the service's page. */
  'close-channel': Bare;
  closeDeletedChannel: { channelId: string };
  updateDavavaSDKHeaderTitle: { headerTitle: string; channelId: string };
  /** What covered the service's page is gone. */
  displayStream: Bare;

  // The service's views on phones
  davavaChatLoaded: { binderId: string };
  davavaChatFailed: { binderId: string };
  /** The button for more participants in the native meeting was pressed. */
  davavaMeetAddParticipants: { currentMeet: { meetId: string } };
  /** The native view below a channel's page may have to move. */
  setUIFloatRegion: { showing: false; transitionFunc?: () => void; msg?: { channel: ChannelRecord } };

  // The editors
  /** The categories' editor has saved. */
  newCategory: Bare;
  removeCategoryButDontCommit: CategoryEdit;
  renameCategoryButDontCommit: CategoryEdit;
  renameCategoryBlur: CategoryEdit;
  showSpinner: Bare;
  hideSpinner: Bare;
  /** The drawer of categories was opened over the list of channels, or closed. */
  categoriesOpen: Bare;
  categoriesClose: Bare;

  'zeb-change': MeetNews;
  'zebcreate-change': ConferenceNews;
  /** The meeting's screen is to be shown or hidden. */
  showMeetPage: { show: boolean };
  meetViewShowing: Bare;
  meetVisibilityChanged: { isVisible: boolean };
  /** The account's right to use meetings has changed. */
  meetingsEnabledChange: { meetingsEnabled?: unknown };
  /** A conference was created, either for the people of a running call or not. */
  adhocMeetingCreationSuccessful: { inCallMeeting: boolean };
  /** A channel's page was opened, and may have taken the focus from the search. */
  davavaChatStarted: Bare;
}

/** A change in a row of the categories' editor, which saves all rows together. */
interface CategoryEdit {
  category: CategoryRecord;
  newCategoryName: string;
}
