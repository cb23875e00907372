import type { RTCSession } from 'jssip/lib/RTCSession.js';
import { nullFunc } from '../../core/namespace.ts';

/** How long a call waits for more addresses once it has one, and for the first, in ms. */
const MORE_ADDRESSES = 1000;
const FIRST_ADDRESS = 5000;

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

/** The codecs with a number of their own, which an offer needn't name. */
const NUMBERED: Record<string, string | undefined> = { 0: 'pcmu', 8: 'pcma', 9: 'g722' };
const NO_VOICE = ['telephone-event', 'cn', 'red'];

/** Whether a call that goes on with this offer has sound. A browser takes any, and may fall silent. */
export function hasKnownCodec(
  offer: string,
  known = RTCRtpReceiver.getCapabilities?.('audio')?.codecs,
): boolean {
  const [, port, formats = ''] = /^m=audio (\d+) \S+ (.*)/m.exec(offer) ?? [];
  const named = new Map(
    [...offer.matchAll(/^a=rtpmap:(\d+) ([^/\s]+)/gm)].map(([, type, name]) => [type, name]),
  );
  const names = formats.split(/\s+/).map((type) => (named.get(type) ?? NUMBERED[type] ?? '').toLowerCase());
  const isKnown = (name: string) =>
    known?.some(({ mimeType }) => mimeType.toLowerCase() === `audio/${name}`) ?? true;
  return Number(port) > 0 && names.some((name) => !NO_VOICE.includes(name) && isKnown(name));
}

/** A browser's answer doesn't know that the user holds the call. */
export function answerWhileHeld(answer: string): string {
  return answer.replace(/^a=recvonly/gm, 'a=inactive').replace(/^a=sendrecv/gm, 'a=sendonly');
}

/**
 * Ends an offer that has come to nothing: all stays as it was. Chromium can take an offer back, but may then never hear
 * the other side again: what that one agreed to last answers the offer in its place.
 */
export function settleOffer(connection: RTCPeerConnection): void {
  const {
    pendingLocalDescription: offer,
    currentLocalDescription: own,
    currentRemoteDescription: theirs,
  } = connection;
  const roadOf = ({ sdp }: RTCSessionDescription) => /^a=ice-ufrag:.*/m.exec(sdp)?.[0];
  // The other side knows nothing of a new road for the sound.
  if (!offer || !own || !theirs || roadOf(offer) !== roadOf(own)) return;
  const role = own.sdp.includes('a=setup:active') ? 'passive' : 'active';
  const sdp = theirs.sdp.replaceAll('a=setup:actpass', `a=setup:${role}`);
  connection.setRemoteDescription({ type: 'answer', sdp }).catch(nullFunc);
}
