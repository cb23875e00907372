import type { RTCSession } from 'jssip/lib/RTCSession.js';
import { pause } from '../../core/utils/waiting.ts';

/** How long a key lasts, and the silence after it, in ms. */
export const KEY_TIME = { duration: 120, interToneGap: 80 };
const COMMA = 2000;

/** What is the session's own. With its public method, a side that doesn't answer would end the call. */
interface Library {
  sendRequest(method: 'INFO', options: { extraHeaders: string[]; body: string; eventHandlers: object }): void;
}

/** Sends keys on a line that carries none in its sound. Rejects with the first that the other side doesn't take. */
export async function sendKeysAsMessages(
  session: RTCSession,
  keys: string,
  onKey: (key: string) => void,
  callOver: AbortSignal,
): Promise<void> {
  for (const key of keys.toUpperCase()) {
    callOver.throwIfAborted();
    if (key !== ',') {
      await sendKey(session, key);
      onKey(key);
    }
    await pause(key === ',' ? COMMA : KEY_TIME.interToneGap, callOver);
  }
}

function sendKey(session: RTCSession, key: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const fail = () => reject(new Error('The other side takes no keys'));
    (session as unknown as Library).sendRequest('INFO', {
      extraHeaders: ['Content-Type: application/dtmf-relay'],
      body: `Signal=${key}\r\nDuration=${KEY_TIME.duration}\r\n`,
      eventHandlers: {
        onSuccessResponse: () => resolve(),
        onErrorResponse: fail,
        onTransportError: fail,
        onRequestTimeout: fail,
        onDialogError: fail,
      },
    });
  });
}
