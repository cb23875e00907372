import { slots } from '../../core/slots.ts';
import { CHATMODEL } from '../../chat/index.ts';
import { DAVAVA } from '../../meet/channels/index.ts';
import { MAINMENU } from '../../views/menu/index.ts';
import { Messenger, type Message } from '../../core/bus.ts';
import { LOG } from '../../core/log.ts';
import { METRICS } from '../../core/view/metrics.ts';
import { ViewUtils } from '../../core/view/view-utils.ts';
import { CALL_LOGS } from '../../calls/history/index.ts';
import { VOICEMAIL } from '../../calls/voicemail/index.ts';

/** Carries out a show request, now that the main view can take it. */
export function handleShowRequest(request: Message): void {
  const { type = '' } = request;
  if (type !== 'meetcb' && type !== 'chat') send({ name: 'clearPageStack', includingPhone: true });
  ViewUtils.closeOverlay('dialog');
  ViewUtils.closeOverlay('popup');
  MAINMENU.onKeyboardShowing(false);
  places[type]?.(request);
}

const send = Messenger.sendBroadcastMessage;
const showHome = (): void => send({ name: 'showPage', pageName: 'notifications' });
const showHistory = (showTab: number): void =>
  send({ name: 'showPage', pageName: 'phonecallhistory', initMsg: { showTab } });
const openConversation = (fields: object): void => send({ name: 'handleChatNotificationClick', ...fields });

const places: Readonly<Record<string, (request: Message) => unknown>> = {
  home: showHome,
  adhocmeet: showHome,
  requestpresence: showHome,
  chat: ({ convId }) => openServerChat(convId),
  FerrunChat: ({ convId, fromPush, payload }) =>
    openConversation({ convId, isFerrun: true, isStream: false, fromPush: Boolean(fromPush), payload }),
  quillo: ({ convId, fromPush }) =>
    openConversation({ convId, isFerrun: true, isStream: true, fromPush: Boolean(fromPush) }),
  async voicemail() {
    try {
      await VOICEMAIL.fetchVoiceMailMessages();
      showHistory(2);
    } catch {
      LOG.e('App', 'Error whilst calling VOICEMAIL.fetchVoiceMailMessages()');
    }
  },
  caller() {
    CALL_LOGS.fetchAllCallLogs();
    showHistory(1);
  },
  davava() {
    DAVAVA.getChannelList(true).catch((error) => LOG.w('App', `getChannelList failed: ${error}`));
    if (METRICS.STATIC_LAYOUT) send({ name: 'showPage', pageName: 'davavahome' });
    else send({ name: 'showPage', pageName: 'quillo', showTab: 'davavahome' });
  },
  meetcb({ meetId, action }) {
    send({ name: 'showPage', pageName: 'notifications', soft: true });
    slots.DAVAVA_BRIDGE?.meetCallback(meetId, action);
  },
};

async function openServerChat(convId: string | null): Promise<void> {
  try {
    const conversation = convId ? await CHATMODEL.findConversationbyConvId(convId) : undefined;
    const participants =
      conversation && CHATMODEL.getContactsFromParticipants(conversation.participants, true);
    openConversation({ convId: conversation?.id ?? null, participants: participants ?? null });
  } catch {
    LOG.e('App', 'Error finding conversation > convId provided was not found in datastore!');
  }
}
