import type { RTCSession } from 'jssip/lib/RTCSession.js';
import { holdoff } from '../../core/utils/holdoff.ts';

/** How long a call waits for more addresses once it has one, and for the first, in ms. */
const MORE_ADDRESSES = 1000;
const FIRST_ADDRESS = 5000;
/** After so much silence, in ms, no key follows: the browser tells of each, and a comma is a pause of two seconds. */
const KEYS_SILENT = 5000;

/** A browser may look for its addresses for a long time, and on a machine without a network for ever. */
export function limitGathering(session: RTCSession, onNone: () => void, signal: AbortSignal): void {
  let timer = setTimeout(onNone, FIRST_ADDRESS);
  let hasAddress = false;
  session.on('icecandidate', ({ ready }) => {
    if (hasAddress) return;
    hasAddress = true;
    clearTimeout(timer);
    timer = setTimeout(ready, MORE_ADDRESSES);
  });
  signal.addEventListener('abort', () => clearTimeout(timer));
}

/** Offers the named codecs in their order. Key tones are no codec to choose: they stay. */
export function preferCodecs(connection: RTCPeerConnection, names: readonly string[]): void {
  const known = RTCRtpReceiver.getCapabilities?.('audio')?.codecs ?? [];
  const named = (name: string) => known.filter(({ mimeType }) => mimeType.toLowerCase() === `audio/${name}`);
  const codecs = [...new Set([...names, 'telephone-event'])].flatMap(named);
  for (const transceiver of connection.getTransceivers()) {
    if (transceiver.receiver.track.kind === 'audio') transceiver.setCodecPreferences?.(codecs);
  }
}

/** Settles with the last key. Where the other side holds the call meanwhile, a browser stops, and doesn't say so. */
export function untilKeysAreOut(keys: RTCDTMFSender, callOver: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const settled = new AbortController();
    const finish = () => resolve(settled.abort());
    const stopped = new holdoff(() => reject(new Error('The other side has stopped listening')));
    const listen = () => stopped.delay(KEYS_SILENT);
    listen();
    keys.addEventListener('tonechange', ({ tone }) => (tone ? listen() : finish()), {
      signal: settled.signal,
    });
    callOver.addEventListener('abort', finish, { signal: settled.signal });
    settled.signal.addEventListener('abort', () => stopped.cancel());
  });
}
