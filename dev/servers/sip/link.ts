import { randomBytes } from 'node:crypto';
import type { WebSocket } from 'ws';
import type { Company } from '../company/company.ts';
import { domain } from '../company/people.ts';
import type { Dialog } from './dialog.ts';
import { echoed, write, type Header, type Message } from './message.ts';
import type { Mixer } from './mixer.ts';

export const token = () => randomBytes(8).toString('hex');

/** One softphone's web socket. All that it registers ends with it; a call that stands may go on over the next. */
export class Link {
  readonly company: Company;
  readonly mixer: Mixer;
  /** Where its browser finds this server's sound. */
  readonly mediaAddress: string;
  /** Its own, so that an answer overheard on one socket opens no other. */
  readonly nonce = token();
  /** By Call-ID. */
  readonly dialogs = new Map<string, Dialog>();
  /** Those of all softphones that wait for their next socket. */
  readonly stranded: Map<string, Dialog>;
  private readonly socket: WebSocket;
  private readonly ended = new AbortController();

  constructor(
    socket: WebSocket,
    company: Company,
    mixer: Mixer,
    stranded: Map<string, Dialog>,
    mediaAddress: string,
  ) {
    this.socket = socket;
    this.company = company;
    this.mixer = mixer;
    this.stranded = stranded;
    this.mediaAddress = mediaAddress;
    socket.on('close', () => {
      this.ended.abort();
      for (const dialog of this.dialogs.values()) dialog.onSocketLost();
    });
  }

  get closed(): AbortSignal {
    return this.ended.signal;
  }

  cut(): void {
    this.socket.terminate();
  }

  send(message: Message): void {
    if (this.socket.readyState === this.socket.OPEN) this.socket.send(write(message));
  }

  respond(
    request: Pick<Message, 'headers'>,
    status: number,
    more: Header[] = [],
    body = '',
    tag = token(),
  ): void {
    this.send({ status, headers: [...echoed(request, tag), ...more], body });
  }
}

export const newVia = (): Header => ['Via', `SIP/2.0/WS ${domain};branch=z9hG4bK${token()}`];
