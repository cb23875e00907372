import type { Message } from '../../core/bus.ts';
import { kivo } from '../../core/kivo.ts';
import { kindOf } from '../../core/notice-kinds.ts';
import { leaveForms } from '../../widgets/dialogs/half-filled.ts';
import { App } from '../app.ts';

// What a notification, a push or a link wants to have shown waits until the main view can show it. Of those that
// wait, the newest counts.

/** A place in the app, and what is to be seen there. */
export type ShowRequest =
  | { type: Place }
  | { type: 'chat'; convId: string | number | null }
  | {
      type: 'FerrunChat' | 'quillo';
      convId: string | number | null;
      isStream?: boolean;
      fromPush?: boolean;
      payload?: { content?: unknown } | undefined;
    }
  | { type: 'meetcb'; meetId?: string | undefined; action?: string | undefined };

/** Places that need no further details. */
export type Place = 'home' | 'adhocmeet' | 'requestpresence' | 'voicemail' | 'caller' | 'davava';

export function queueShowRequest(message: Message): void {
  if (App._canHandleShowRequests) doShowRequest(message);
  else App.showRequest = message;
}

/** The main view says whether it can take show requests. One that has waited for it is carried out. */
export function canHandleShowRequests(can: boolean): void {
  App._canHandleShowRequests = can;
  if (!can || !App.showRequest) return;
  App.firstViewShown = App.showRequest.name === 'showRequest' ? App.showRequest.type : undefined;
  doShowRequest(App.showRequest);
  App.showRequest = null;
}

export function doShowRequest(message: Message): void {
  if (message.name === 'showRequest') App.showRequestInProgress = true;
  kivo.app.postBroadcastMessage(message);
}

/** Opens a place, and closes what is open for it. Whoever is filling in a form is asked first, and may stay. */
export function requestShow(request: ShowRequest): void {
  const show = () => queueShowRequest({ name: 'showRequest', ...request });
  if (App._canHandleShowRequests) leaveForms(show);
  else show();
}

/** Opens what a notice of the kind is about. False when that is no place of the app. */
export function requestPlaceOf(kind: string, convId: string | number | null, isStream?: boolean): boolean {
  const { leadsTo: type } = kindOf(kind);
  if (!type) return false;
  const isConversation = type === 'chat' || type === 'FerrunChat' || type === 'quillo';
  requestShow(isConversation ? { type, convId, isStream } : { type });
  return true;
}
