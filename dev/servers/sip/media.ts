import { networkInterfaces } from 'node:os';
import type { MediaStreamTrack, RTCPeerConnection, RtpPacket } from 'werift';
import { decode, encode, FRAME, type Frame } from './samples.ts';

type Werift = typeof import('werift');

const PCMU = 0;
const KEYS = '0123456789*#ABCD';
/** In frames: so many are gathered before the first is used, and with more than the second the oldest go. */
const CUSHION = 3;
const MOST_WAITING = 15;

/** The library takes a moment to load, which only those pay who have a softphone. */
export const loadMedia = (): Promise<Werift> => import('werift');

/** Exactly one: Firefox doesn't connect to loopback, and Chromium hangs when it is offered both. */
export function mediaAddressFor(userAgent = ''): string {
  const own = Object.values(networkInterfaces())
    .flat()
    .find((each) => each?.family === 'IPv4' && !each.internal);
  return /Firefox\/|Version\/.*Safari\//.test(userAgent) && own ? own.address : '127.0.0.1';
}

/** The sound of one call between a browser and this server. */
export class Media {
  /** The softphone takes no sound. What it is sent all the same it keeps, and plays late when it is back. */
  isHolding = false;
  private readonly address: string;
  private readonly onKey: (key: string) => void;
  private peer: { connection: RTCPeerConnection; track: MediaStreamTrack; library: Werift } | undefined;
  private isClosed = false;
  /** What this side has said of itself last. */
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

  /** Rejects an offer that has no sound in it which this server speaks. */
  async answer(offer: string): Promise<string> {
    if (!/^a=rtpmap:0 PCMU/im.test(offer)) throw new Error('The offer has no PCMU');
    const connection = await this.open();
    await connection.setRemoteDescription({ type: 'offer', sdp: withoutCandidates(offer) });
    await connection.setLocalDescription(await connection.createAnswer());
    return (this.description = asLite(connection.localDescription!.sdp));
  }

  /** The connection stays as it is; only the direction changes. */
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

  /** None while the softphone's packets are late. */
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
      // Otherwise it asks a public server for its address, even with none named.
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
      // A key comes in many packets, all with the time at which it went down.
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

/** The browser comes to this server. Its own addresses are names that would have to be looked up on the network. */
const withoutCandidates = (sdp: string) => sdp.replace(/^a=(candidate:|end-of-candidates).*\r\n/gm, '');

/** The library says it of the sound, where only Chromium looks. It belongs to the whole. */
const asLite = (sdp: string) => sdp.replace(/^a=ice-lite\r\n/m, '').replace(/^m=/m, 'a=ice-lite\r\nm=');
