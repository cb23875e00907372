import { build } from '../../core/build.ts';
import { post, send } from '../../core/bus.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale, type TextKey } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { format, nullFunc } from '../../core/namespace.ts';
import { withNumbers, withTexts } from '../../core/utils/records.ts';
import { METRICS } from '../../core/view/metrics.ts';
import { PSP } from '../../softphone/index.ts';
import { showToast } from '../../widgets/dialogs/ok-dialogs.ts';
import { MEET_MODEL } from '../channel-meets/index.ts';
import { DAVAVA } from '../channels/index.ts';
import type { ChannelRecord } from '../channels/record.ts';
import { login } from '../service/login.ts';
import { service } from '../service/state.ts';
import { onLinkFailed, onStageReached } from './link.ts';
import { onChannelFailed, onChannelOpened, stopAnalyticsTimer } from './opens.ts';
import { addDavavaPlugin, removeDavavaPlugin, setDavavaHeaderHeight } from './views.ts';
import { PSP_PLUGIN } from '../../softphone/native/plugin.ts';

const TAG = 'davavaservice';

/** What the service's native SDK reports. */
interface NativeSdkEvent {
  messageId?: number;
  data?: EventData | null;
}

interface EventData {
  davavaErrorCode?: number;
  davavaErrorMessage?: string;
  binderId?: string;
  meetID?: string | number;
  remainingTimeSecs?: number;
  headerHeight?: number;
  headerHeightFromTop?: number;
}

/** Takes the event's data, and the login that its error has begun. */
type Effect = (data: EventData, loggingIn: Promise<void> | undefined) => unknown;

const ERROR = { notLinked: 501, tokenEnded: 505 };

const notice =
  (text: TextKey): Effect =>
  () =>
    showToast(Locale.S[text], Locale.S.QuilloNotice);

const withChannel =
  (act: (channel: ChannelRecord) => void): Effect =>
  ({ binderId }) => {
    const channel = DAVAVA.getChannelForID(binderId);
    if (channel) act(channel);
    else LOG.e(TAG, `The native view names an unknown channel: ${binderId}`);
  };

/** By event id. The others are ignored, as the lists are polled. */
const effects: Record<number, Effect> = {
  0: () => onStageReached('setUp'),
  1: () => onStageReached('linked'),
  2: () => onLinkFailed(),
  7: ({ binderId = '' }) => onChannelOpened(binderId),
  8: failOpen,
  9: () => onStageReached('unlinked'),
  10: () => onStageReached('unlinked'),
  11: withChannel(editChannel),
  12: withChannel((channel) => DAVAVA.showMeetTab(channel)),
  13: closeChannel,
  14: withChannel((channel) => DAVAVA.showSettings(channel)),
  15: warnOfEnd,
  16: notice('DavavaMsgMeetExpired'),
  17: notice('DavavaMsgNumberOfMeetMemberExceeded'),
  18: notice('DavavaMsgNumberOfChatMemberExceeded'),
  19: notice('DavavaMsgUserStorageExceeded'),
  20: notice('DavavaMsgSizeOfFileExceeded'),
  21: () => send('nativeUiChange'),
  22: notice('DavavaMsgChatHistoryExceeded'),
  23: (data) => DAVAVA.onAvatarPressed(data),
  24: withChannel((channel) => DAVAVA.hideMeetTab(channel)),
  25: enterMeet,
  27: showMeet,
  29: closeMeet,
  30: closeMeet,
  31: takeHeaderHeight,
  32: askForInvitees,
  36: () => setVoice(true),
  37: () => setVoice(false),
};

export function nativeCallback(event: unknown): void {
  const { messageId, data: given }: NativeSdkEvent = withNumbers(Object(event), 'messageId');
  const data: EventData = withTexts(
    withNumbers(Object(given), 'davavaErrorCode', 'headerHeight'),
    'binderId',
  );
  LOG.d(TAG, `nativeCallback() event ${messageId}: ${JSON.stringify(data)}`);
  const code = data.davavaErrorCode;
  const needsLogin = code === ERROR.tokenEnded || (code === ERROR.notLinked && !build.android);
  const loggingIn = needsLogin ? login(true, !build.ios) : undefined;
  loggingIn?.catch(nullFunc);
  if (typeof messageId === 'number') effects[messageId]?.(data, loggingIn);
}

function failOpen(
  { binderId = '', davavaErrorCode, davavaErrorMessage }: EventData,
  loggingIn?: Promise<void>,
) {
  const reason = `Channel failed to open: ${davavaErrorMessage}`;
  LOG.e(TAG, reason);
  // Android's SDK may recover by itself. Otherwise the page times out.
  const mayRecover = build.android && davavaErrorCode === ERROR.notLinked;
  onChannelFailed(binderId, mayRecover ? undefined : new Error(reason), loggingIn);
}

function editChannel(channel: ChannelRecord): void {
  if (METRICS.STATIC_LAYOUT) send('showPage', { pageName: 'davavahome' });
  else send('showPage', { pageName: 'quillo', initMsg: { showTab: 'davavahome' } });
  const msg = { action: DAVAVA.EDIT_CHANNEL, channel };
  post('showSubPage', { view: 'davavaCreateChannel', msg });
}

function closeChannel({ binderId }: EventData): void {
  stopAnalyticsTimer();
  send('nativeUiChange');
  if (binderId) DAVAVA.closeChannel({ binder: { id: binderId } });
  else DAVAVA.closeAllChannels();
}

function warnOfEnd({ remainingTimeSecs }: EventData): void {
  const minutes = Number((Number(remainingTimeSecs) / 60).toFixed(1));
  if (Number.isNaN(minutes)) return LOG.e(TAG, 'The meet ends, but the SDK does not say when');
  showToast(format(Locale.S.DavavaMsgMeetWillExpire, minutes), Locale.S.QuilloNotice);
}

function takeHeaderHeight({ headerHeight: px }: EventData): void {
  if (typeof px !== 'number') return;
  setDavavaHeaderHeight(px);
  send('davavaHeaderHeightChange', { px });
}

function enterMeet({ meetID = '' }: EventData): void {
  MEET_MODEL.onMeetJoined(meetID);
  // The meet has ended meanwhile, and no screen could lead out of its room.
  if (!MEET_MODEL.isActiveMeet()) removeDavavaPlugin('davavaMeet');
  send('nativeUiChange');
}

/** The view lies behind the page, and shows only through the meeting screen. */
function showMeet(): void {
  if (!MEET_MODEL.isActiveMeet()) return;
  addDavavaPlugin('davavaMeet', DAVAVA.getOpenChannels().size);
  kivo.app.meetView?.toggleMinimise(false);
  send('nativeUiChange');
}

function closeMeet(): void {
  void MEET_MODEL.terminateCurrent();
  send('nativeUiChange');
}

async function askForInvitees({ meetID }: EventData): Promise<void> {
  const currentMeet = (await MEET_MODEL.getMeets()).find(({ meetId }) => meetId === String(meetID));
  if (currentMeet) send('davavaMeetAddParticipants', { currentMeet });
  else LOG.e(TAG, `The native view names an unknown meet: ${meetID}`);
}

/** The meeting's voice keeps the phone busy as a call does. */
function setVoice(isOn: boolean): void {
  service.isVoipActive = isOn;
  PSP.onPhoneInUse(isOn);
  PSP_PLUGIN.setDavavaMeetRejectState?.(isOn);
}
