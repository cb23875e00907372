import type { EndEvent, ReferEvent, RTCSession } from 'jssip/lib/RTCSession.js';
import type { IncomingRequest } from 'jssip/lib/SIPMessage.js';
import type { URI } from 'jssip/lib/URI.js';
import { stopTracks } from './microphone.ts';
import { isLink, numberIn } from './addresses.ts';
import type { CallOptions, PhoneConfig } from './types.ts';

/** What is needed of the call. */
interface OpenCall {
  readonly config: PhoneConfig;
  readonly callOver: AbortSignal;
  session(): RTCSession;
  /** Who is there now, as the user knows them. */
  party(): string;
  /** A conference in the page keeps its members. */
  isFixed(): boolean;
  copyVoice(): MediaStream;
  prepareMedia(session: RTCSession): void;
  invite(address: string, voice: MediaStream, extraHeaders: string[]): RTCSession;
  addHeaders(session: RTCSession, options: CallOptions): void;
  /** The new session stands: it is the call's from now on. With the request that has begun it, where that came in. */
  take(next: RTCSession, voice: MediaStream, invite?: IncomingRequest): void;
  /** The other side has left, and nobody comes in its place. */
  onAbandoned(event?: EndEvent): void;
}

/** Somebody takes the other side's place, in a transfer that the phones carry out themselves. */
export class Succession {
  /** The session that is about to take the place of the call's. */
  next: RTCSession | undefined;
  private readonly call: OpenCall;
  /** The user is being asked whether to call whom the other side refers to. */
  private isAsking = false;

  constructor(call: OpenCall) {
    this.call = call;
  }

  /** Who transfers may hang up before the new party is there. */
  get isOpen(): boolean {
    return Boolean(this.next) || this.isAsking;
  }

  follow(session: RTCSession): void {
    session.on('refer', (event) => void this.followReferral(event));
    session.on('replaces', ({ request, accept, reject }) => {
      if (this.next || this.call.isFixed()) return reject();
      const voice = this.call.copyVoice();
      accept((next: RTCSession) => {
        this.awaitNext(next, voice, request);
        // It isn't ready for an answer yet.
        queueMicrotask(() => next.isEnded() || next.answer({ mediaStream: voice }));
      });
    });
  }

  /** Calls whom the other side names, where the user may be made to. */
  private async followReferral({ request, accept, reject }: ReferEvent): Promise<void> {
    const { call } = this;
    const { uri } = (request as IncomingRequest & { refer_to: { uri: URI } }).refer_to;
    // A code would change the user's line, not call anybody. One that was escaped twice still has its `%` here, and the
    // library would unescape it while it dials. A line break would add headers to the user's call.
    const isTrick = /[*#%]/.test(uri.user) || /%0[ad]/i.test(String(uri.getHeader('Replaces')));
    if (this.isOpen || call.isFixed() || isTrick) return reject();
    this.isAsking = true;
    // What is judged, and shown to the user, is all that is dialled.
    uri.user = numberIn(uri);
    const { config, callOver } = call;
    const referral = { to: uri.user || uri.host, from: call.party(), callOver };
    const options = await config.allowReferral(referral).catch(() => undefined);
    this.isAsking = false;
    if (callOver.aborted) return;
    const hasLeft = call.session().isEnded();
    if (!options || this.next || call.isFixed()) return hasLeft ? call.onAbandoned() : reject();

    if (isLink(uri)) uri.host = config.userDomain.split('@').at(-1)!;
    const voice = call.copyVoice();
    const begin = (next: RTCSession) => {
      call.addHeaders(next, options);
      next.on('failed', () => call.session().isEnded() || options.onStay?.());
      this.awaitNext(next, voice);
    };
    if (!hasLeft) return void accept(begin, { mediaStream: voice });
    // The library follows only while the other side is there.
    const [replaces] = uri.getHeader('Replaces') ?? [];
    const extraHeaders = replaces ? [`Replaces: ${decodeURIComponent(replaces)}`] : [];
    uri.clearHeaders();
    begin(call.invite(String(uri), voice, extraHeaders));
  }

  /** The old session stays until the other one stands. */
  private awaitNext(next: RTCSession, voice: MediaStream, invite?: IncomingRequest): void {
    const { call } = this;
    this.next = next;
    next.on('connecting', () => call.prepareMedia(next));
    next.on('confirmed', () => {
      this.next = undefined;
      call.take(next, voice, invite);
    });
    next.on('failed', (event) => {
      this.next = undefined;
      stopTracks(voice);
      if (call.session().isEnded()) call.onAbandoned(event);
    });
  }
}
