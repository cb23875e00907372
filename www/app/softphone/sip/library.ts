import JsSIP from 'jssip';
import type { RTCSession } from 'jssip/lib/RTCSession.js';

// All that is changed in the SIP library, or used of it though it isn't published: its next update is held against
// this file. What it can't read is put right on the way, in `phone-links.ts`.

const { ACK, BYE, INVITE } = JsSIP.C;

interface Response {
  status_code: number;
}

interface RequestOptions {
  extraHeaders?: string[];
  body?: string;
  eventHandlers?: {
    onSuccessResponse?(): void;
    onErrorResponse?(response: Response): void;
    onTransportError?(): void;
    onRequestTimeout?(): void;
    onDialogError?(): void;
    onAuthenticated?(request: SentRequest): void;
  };
}

interface SentRequest {
  transaction: { eventHandlers: { onReceiveResponse(response: Response): void } };
}

interface Dialog {
  uac_pending_reply: boolean;
  _outgoing_ack_seqnum: number | null;
  sendRequest(method: string, options?: RequestOptions): SentRequest;
}

interface Session {
  _dialog?: Dialog;
  _localHold: boolean;
  _late_sdp: boolean;
  _onhold(originator: 'local'): void;
  _onunhold(originator: 'local'): void;
  _sendReinvite(options: {
    rtcOfferConstraints: RTCOfferOptions;
    eventHandlers: { succeeded(): void; failed(response?: Response): void };
  }): void;
  sendRequest(method: string, options?: RequestOptions): SentRequest | undefined;
  receiveRequest(request: { method: string }): void;
  onTransportError(): void;
  onRequestTimeout(): void;
}

const inside = (session: RTCSession): Session => session as unknown as Session;

/** Keeps a call that stands: the library ends it with any request that is lost or goes unanswered. */
export function keepStanding(session: RTCSession): void {
  const library = inside(session);
  const { onTransportError, onRequestTimeout, receiveRequest, sendRequest } = library;
  library.onTransportError = () => session.isEstablished() || onTransportError.call(session);
  library.onRequestTimeout = () => session.isEstablished() || onRequestTimeout.call(session);
  library.receiveRequest = (request) => {
    if (![ACK, BYE].includes(request.method)) countAsAck(session);
    receiveRequest.call(session, request);
  };
  library.sendRequest = function (method, options) {
    const { _dialog: dialog } = this;
    return dialog && method === INVITE
      ? sendInvite(dialog, options)
      : sendRequest.call(this, method, options);
  };
}

/**
 * Who goes on with a call has had this phone's answer. The ACK may have gone down with a socket, and the library would
 * hang up after half a minute. One that has to bring the other side's codecs can't be done without.
 */
function countAsAck(session: RTCSession): void {
  const library = inside(session);
  const isWaiting = session.status === session.C.STATUS_WAITING_FOR_ACK && !library._late_sdp;
  if (isWaiting) library.receiveRequest({ method: ACK });
}

/** This phone's last ACK may be lost, too. */
export function repeatAck(session: RTCSession): void {
  const { _dialog: dialog } = inside(session);
  if (dialog?._outgoing_ack_seqnum) dialog.sendRequest(ACK);
}

/**
 * An offer within a call. Where it has met another one, the library sends it again as it was, though the other may have
 * changed the call; after a proxy's 408 it hangs up; and an offer that comes meanwhile it refuses, and takes all the
 * same. Here each failure is told, and what comes meanwhile is the call's to refuse.
 */
function sendInvite(dialog: Dialog, { eventHandlers, ...options }: RequestOptions = {}): SentRequest {
  const fail = (status_code: number) => () => eventHandlers?.onErrorResponse?.({ status_code });
  const listen = ({ transaction }: SentRequest) => {
    const hear = transaction.eventHandlers.onReceiveResponse;
    transaction.eventHandlers.onReceiveResponse = (response) =>
      [408, 491].includes(response.status_code) ? eventHandlers?.onErrorResponse?.(response) : hear(response);
  };
  const request = dialog.sendRequest(INVITE, {
    ...options,
    eventHandlers: {
      ...eventHandlers,
      onTransportError: fail(503),
      onRequestTimeout: fail(408),
      // With the password goes another request, a moment later.
      onAuthenticated: (another) => queueMicrotask(() => listen(another)),
    },
  });
  listen(request);
  dialog.uac_pending_reply = false;
  return request;
}

/** Switches the sound of this side only. */
export function holdHere(session: RTCSession, isHeld: boolean): void {
  const library = inside(session);
  library._localHold = isHeld;
  library[isHeld ? '_onhold' : '_onunhold']('local');
}

/**
 * Offers the sound anew, and gives the status of the answer: 0 where the browser can't make the offer or read the
 * answer. The library's own ways to hold a call hang up when that fails.
 */
export function offerSound(session: RTCSession, isHeld: boolean, iceRestart: boolean): Promise<number> {
  if (session.isOnHold().local !== isHeld) holdHere(session, isHeld);
  return new Promise((resolve) => {
    const succeeded = () => {
      countAsAck(session);
      resolve(200);
    };
    const failed = (response?: Response) => resolve(response?.status_code ?? 0);
    inside(session)._sendReinvite({
      rtcOfferConstraints: { iceRestart },
      eventHandlers: { succeeded, failed },
    });
  });
}
