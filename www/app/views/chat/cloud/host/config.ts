import type { ChatViewConfig, HeaderButton } from '../../../../../libs/ferrun-chat/records/config.ts';
import { sizes } from '../../../../../styles/sizes.ts';
import { Locale } from '../../../../core/locale.ts';
import { get as getSetting } from '../../../../core/settings/lookup.ts';
import { METRICS } from '../../../../core/view/metrics.ts';
import { isMeetingAppActivated } from '../../../../server/user/rights.ts';

/** In pixels, as in the app's own headers. */
const TITLE_SIZE = 20;

/** Without a font for them, reactions would be empty boxes. Such a font ignores the ink, which is black here. */
function drawsEmoji(): boolean {
  const side = 16;
  const context = new OffscreenCanvas(side, side).getContext('2d', { willReadFrequently: true })!;
  context.font = `${side}px sans-serif`;
  context.fillText('\u{1F44D}', 0, side);
  return context.getImageData(0, 0, side, side).data.some((value, at) => at % 4 === 0 && value > 127);
}

/** The user's form of time, as in the lists beside the conversation. */
export const hourCycle = () => (getSetting('general.time_format') === '24h' ? 'h23' : 'h12');

export function firstConfig(): ChatViewConfig {
  return {
    showHeader: true,
    // The app has no other place to accept an invitation than the conversation itself.
    autoAcceptInvite: true,
    maxRecordingTime: 15_000,
    reverseMentionSearchNames: Boolean(getSetting('reverseNameOrdering')),
    enableIndexDb: true,
    enableTwemoji: !drawsEmoji(),
    fullScreenInChat: true,
    headerHeight: METRICS.STATIC_LAYOUT ? sizes.topBarH : sizes.headerH,
    headerFontSize: TITLE_SIZE,
    headerIconSize: sizes.headerIconSize,
    indexDbConversationLimit: 15,
    indexDbAddNewConversations: true,
    enableOfflineSending: false,
    hideNoConversationIdError: true,
    saveInput: true,
    logMessageEvents: true,
    showMessageOptionsSelect: true,
    hideMessageOptionsInfo: false,
    showMessageOptionsDelete: true,
    showMessageOptionsEdit: true,
  };
}

export function getHeaderButtons(disabled: boolean): HeaderButton[] {
  const { VideoMeet, ScheduleMeeting, Info2 } = Locale.S;
  const meetings = [
    { id: 'video', tooltip: VideoMeet, iconName: 'meetings', disabled },
    { id: 'meeting', tooltip: ScheduleMeeting, iconName: 'calendar-add', disabled },
  ];
  const info = { id: 'info', tooltip: Info2, iconName: 'info', disabled };
  return [...(isMeetingAppActivated() ? meetings : []), info];
}
