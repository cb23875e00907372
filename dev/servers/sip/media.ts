import { networkInterfaces } from 'node:os';
import type { MediaStreamTrack, RTCPeerConnection, RtpPacket } from 'werift';
import { decode, encode, FRAME, type Frame } from './samples.ts';

type Werift = typeof import('werift');

const PCMU = 0;
const KEYS = '0123456789*#ABCD';
/** In frames: how many are collected before the first is used, and above how many the oldest are dropped. */
const CUSHION = 3;
const MOST_WAITING = 15;

/** Loads the WebRTC library. It takes a moment, so this is done only if there are softphones. */
export const loadMedia = (): Promise<Werift> => import('werift');

/**
 * The address for sound. There must be only one: Firefox doesn't connect to loopback, and Chromium hangs if both
 * are offered.
 */
export function mediaAddressFor(userAgent = ''): string {
  const own = Object.values(networkInterfaces())
    .flat()
    .find((each) => each?.family === 'IPv4' && !each.internal);
  return /Firefox\/|Version\/.*Safari\//.test(userAgent) && own ? own.address : '127.0.0.1';
}

/** The sound of one call between a browser and this server. */
export class Media {
  /** Whether the softphone holds the call. Nothing is sent then, as it would play that late afterwards. */
  isHolding = false;
  private readonly address: string;
  private readonly onKey: (key: string) => void;
  private peer: { connection: RTCPeerConnection; track: MediaStreamTrack; library: Werift } | undefined;
  private isClosed = false;
  /** The last description that this side has sent. */
  private description = '';
  private waiting: Frame[] = [];
  private isFlowing = false;
  private sequenceNumber = 0;
  private lastKeyAt: number | undefined;

  constructor(address: string, onKey: (key: string) => void) {
    this.address = address;
    this.onKey = onKey;
  }

  async offer(): Promise<string> {
    const connection = await this.open();
    await connection.setLocalDescription(await connection.createOffer());
    return (this.description = asLite(connection.localDescription!.sdp));
  }

  /** Takes the answer to the offer. */
  async accept(answer: string): Promise<void> {
    const role = /^a=setup:passive/m.test(answer) ? 'active' : 'passive';
    this.description = this.description.replace(/^a=setup:\w+/m, `a=setup:${role}`);
    await this.peer!.connection.setRemoteDescription({ type: 'answer', sdp: withoutCandidates(answer) });
  }

  /** Answers an offer. Rejects if it has no sound in a format that this server knows. */
  async answer(offer: string): Promise<string> {
    if (!/^a=rtpmap:0 PCMU/im.test(offer)) throw new Error('The offer has no PCMU');
    const connection = await this.open();
    await connection.setRemoteDescription({ type: 'offer', sdp: withoutCandidates(offer) });
    await connection.setLocalDescription(await connection.createAnswer());
    return (this.description = asLite(connection.localDescription!.sdp));
  }

  /** Answers an offer in a running call. The connection stays, and only the direction changes. */
  answerAgain(offer: string): string {
    const asked = /^a=(sendonly|inactive)/m.exec(offer)?.[1];
    const direction = asked === 'sendonly' ? 'recvonly' : (asked ?? 'sendrecv');
    this.isHolding = Boolean(asked);
    this.waiting = [];
    this.description = this.description
      .replace(/^a=(sendrecv|recvonly|inactive)/m, `a=${direction}`)
      .replace(/^(o=\S+ \S+ )(\d+)/m, (_, start: string, version: string) => start + (Number(version) + 1));
    return this.description;
  }

  /** The next frame; undefined if the softphone's packets are late. */
  read(): Frame | undefined {
    this.isFlowing = this.waiting.length >= (this.isFlowing ? 1 : CUSHION);
    return this.isFlowing ? this.waiting.shift() : undefined;
  }

  write(frame: Frame, tick: number): void {
    if (!this.peer || this.isHolding) return;
    const { library, track } = this.peer;
    this.sequenceNumber = (this.sequenceNumber + 1) & 0xffff;
    const fields = {
      payloadType: PCMU,
      sequenceNumber: this.sequenceNumber,
      timestamp: (tick * FRAME) >>> 0,
    };
    track.writeRtp(new library.RtpPacket(new library.RtpHeader(fields), encode(frame)));
  }

  close(): void {
    this.isClosed = true;
    this.peer?.connection.close().catch(() => {});
    this.peer = undefined;
  }

  private async open(): Promise<RTCPeerConnection> {
    const library = await loadMedia();
    if (this.isClosed) throw new Error('The call has ended');
    const codec = (mimeType: string, payloadType: number) =>
      new library.RTCRtpCodecParameters({ mimeType, payloadType, clockRate: 8000, channels: 1 });
    const connection = new library.RTCPeerConnection({
      codecs: { audio: [codec('audio/PCMU', PCMU), codec('audio/telephone-event', 101)] },
      // Otherwise, the library asks a public server for its address even if none is configured.
      iceLite: true,
      iceServers: [],
      iceUseIpv4: false,
      iceUseIpv6: false,
      iceAdditionalHostAddresses: [this.address],
      iceInterfaceAddresses: { udp4: this.address },
    });
    const track = new library.MediaStreamTrack({ kind: 'audio' });
    connection.addTransceiver(track, { direction: 'sendrecv' });
    connection.onTrack.subscribe((heard) => heard.onReceiveRtp.subscribe((packet) => this.receive(packet)));
    this.peer = { connection, track, library };
    return connection;
  }

  private receive({ header, payload }: RtpPacket): void {
    if (header.payloadType !== PCMU) {
      // The packets of one key press all have the same time stamp.
      const key = header.timestamp !== this.lastKeyAt && KEYS[payload[0]!];
      this.lastKeyAt = header.timestamp;
      if (key) this.onKey(key);
    } else if (!this.isHolding) {
      for (let at = 0; at < payload.length; at += FRAME)
        this.waiting.push(decode(payload.subarray(at, at + FRAME)));
      if (this.waiting.length > MOST_WAITING) this.waiting = this.waiting.slice(-CUSHION);
    }
  }
}

/**
 * Removes the browser's addresses: it connects to this server, and its own names would have to be looked up in
 * the network.
 */
const withoutCandidates = (sdp: string) => sdp.replace(/^a=(candidate:|end-of-candidates).*\r\n/gm, '');

/**
 * Moves "ice-lite" to the description's beginning, where it belongs. The library writes it into the sound's part,
 * which only Chromium reads.
 */
const asLite = (sdp: string) => sdp.replace(/^a=ice-lite\r\n/m, '').replace(/^m=/m, 'a=ice-lite\r\nm=');
