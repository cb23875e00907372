import { Ferrun } from '../../cloud/index.ts';
import { USER } from '../../server/user/index.ts';
import { post } from '../../core/bus.ts';
import { LOG } from '../../core/log.ts';
import { fromJson } from '../../core/utils/records.ts';
import { App } from '../app.ts';
import { queueShowRequest, requestPlaceOf, requestShow } from './show-requests.ts';

/** What a tapped notice, or a push, is about. A push from the cloud platform has a payload instead of a type. */
export interface NotificationAction {
  type?: string;
  convId?: string | number | null;
  isStream?: boolean;
  message?: unknown;
  payload?: { content?: { conversationId?: string; body?: unknown } };
}

/** The push that started the app. Its conversation opens once the cloud platform has let the user in. */
export const pushTypeDetail: Partial<PushedConversation> = {};

interface PushedConversation {
  isFerrun: boolean;
  convId: string | null;
  isStream: boolean;
  payload: { content?: unknown };
}

/** Reads what the phone hands over. A push's payload travels as JSON text, and may still be that. */
export function readAction(given: unknown): NotificationAction {
  const action = { ...Object(given) };
  if (typeof action.payload === 'string') action.payload = fromJson(action.payload) ?? restOf(action.payload);
  return action;
}

/** Push services cut off what is longer than 4 KB. The beginning of a change still names its conversation. */
function restOf(payload: string): NotificationAction['payload'] {
  const [, conversationId] = /(?:"conversationId":"|\/conversations\/)([^"/]+)/.exec(payload) ?? [];
  return conversationId ? { content: { conversationId } } : undefined;
}

/** Opens what a notice is about, as soon as the main view can. */
export function onLocalNotifAction(given: unknown): void {
  const action = readAction(given);
  LOG.d('App', `onLocalNotifAction -> msg: ${withoutTexts(action)}`);
  if (USER.isTelephonyOnlyMode()) post('to-on-notification-click');
  const { type = '', convId = null, isStream, payload } = action;
  if (type === 'networkaddresschange') {
    // At once, without the question about half-filled forms: the emergency location is more urgent.
    queueShowRequest({ name: 'showPage', pageName: 'settings', initMsg: { openSetting: 'RayBaum' } });
  } else if (!requestPlaceOf(type, convId, isStream) && payload) showPushed(payload);
  // Only the push that has started the app waits for the cloud.
  App.startModeIsPush = false;
}

function showPushed(payload: NonNullable<NotificationAction['payload']>): void {
  const convId = payload.content?.conversationId ?? null;
  const isStream = Ferrun.isStreamByConvId(convId);
  if (App.startModeIsPush) {
    Object.assign(pushTypeDetail, { isFerrun: true, convId, isStream, payload });
    requestShow({ type: 'home' });
  } else if (isStream) requestShow({ type: 'quillo', convId, fromPush: true });
  else requestShow({ type: 'FerrunChat', convId, fromPush: true, payload });
}

/** What people write to each other stays out of the log. */
function withoutTexts({ message: _message, ...action }: NotificationAction): string {
  return JSON.stringify(action, (key, value) => (key === 'body' ? undefined : value));
}
