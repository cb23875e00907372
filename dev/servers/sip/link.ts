import { randomBytes } from 'node:crypto';
import type { WebSocket } from 'ws';
import type { Company } from '../company/company.ts';
import { domain } from '../company/people.ts';
import type { Dialog } from './dialog.ts';
import { echoed, write, type Header, type Message } from './message.ts';
import type { Mixer } from './mixer.ts';

export const token = () => randomBytes(8).toString('hex');

/** The web socket of a softphone. Its registrations end with it, but a running call can continue on the next one. */
export class Link {
  readonly company: Company;
  readonly mixer: Mixer;
  /** The address of this server's sound for the softphone's browser. */
  readonly mediaAddress: string;
  /** A nonce for this socket only, so that an overheard answer can't be used on another one. */
  readonly nonce = token();
  /** By Call-ID. */
  readonly dialogs = new Map<string, Dialog>();
  /** The calls of all softphones that wait for their next socket. */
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

/** As if another server had passed the request on to this one. */
export const newVia = (): Header => {
  const [own, other] = [token(), token()];
  return [
    'Via',
    `SIP/2.0/WS ${domain};branch=z9hG4bK${own}, SIP/2.0/TCP pbx.${domain};branch=z9hG4bK${other}`,
  ];
};
