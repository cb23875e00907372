/*
 * Takes SIP messages from web sockets, one link per socket, and leads each to the call it belongs
 * to, to registration or to a new call. Responses and ACKs go straight to their call; other
 * requests first pass the configured troubles, which may cut the socket or answer instead. All
 * links share one mixer and one store of calls that have lost their socket, so a call can go on
 * over another connection.
 */
import type { WebSocket } from 'ws';
import { answer } from '../company/calls/index.ts';
import type { Company } from '../company/company.ts';
import type { Arrivals } from '../front/arrivals.ts';
import type { Server } from '../front/front.ts';
import type { Troubles } from '../front/trouble.ts';
import { Dialog } from './dialog.ts';
import { authenticate } from './digest.ts';
import { Link } from './link.ts';
import { mediaAddressFor } from './media.ts';
import { header, Malformed, parameter, parse, type Message } from './message.ts';
import { Mixer } from './mixer.ts';
import { refer } from './refer.ts';
import { register } from './registrar.ts';
import { echoNumber, Voice } from './voices.ts';

/**
 * The registrar for softphones and the other end of all their calls: signalling and sound both end here. In
 * troubles and arrivals, its requests are called "sip REGISTER", "sip INVITE" and so on.
 */
export function sipServer(company: Company, arrivals: Arrivals, troubles: Troubles): Server {
  const mixer = new Mixer();
  const stranded = new Map<string, Dialog>();
  company.machines.set(echoNumber, {
    number: echoNumber,
    // The voice is set before the answer, so the echo is in place once the call is open.
    ring(leg) {
      mixer.voiceOf(leg, Voice.echo);
      answer(company, leg);
    },
    digits: (leg, digits) => [...digits].forEach((key) => mixer.voiceOf(leg).press(key)),
  });

  async function receive(link: Link, socket: WebSocket, text: string): Promise<void> {
    // An empty message only asks whether anybody is there.
    if (!text.trim()) return socket.send('\r\n');
    const message = parse(text);
    const callId = header(message, 'Call-ID');
    const dialog = link.dialogs.get(callId);
    // Only responses lack a method. They may also concern a call without a socket, and one that
    // fits no call is dropped.
    if (!message.method) return (dialog ?? stranded.get(callId))?.onResponse(message);
    const name = `sip ${message.method}`;
    arrivals.add({ server: 'sip', name, body: text });
    // An ACK is never answered, so it must leave before a trouble could respond to it. It is still
    // recorded as an arrival.
    if (message.method === 'ACK') return dialog?.onAck(message);
    // The socket may close during this wait, hence the check of the link below. A trouble that
    // neither cuts nor answers leaves the request without any reply.
    const trouble = await troubles.meet('sip', name);
    if (trouble?.cut) socket.terminate();
    else if (trouble?.answer) link.respond(message, trouble.answer.status ?? 500);
    else if (!trouble && !link.closed.aborted) await serve(link, message);
  }

  return {
    name: 'sip',
    resolve: () => undefined,
    accept({ headers }) {
      if (headers['sec-websocket-protocol'] !== 'sip') return undefined;
      return (socket) => {
        const link = new Link(socket, company, mixer, stranded, mediaAddressFor(headers['user-agent']));
        socket.on('error', () => socket.terminate());
        socket.on('message', (data: Buffer) => {
          receive(link, socket, String(data)).catch((error: unknown) => {
            if (error instanceof Malformed)
              link.respond(error, 400, [['Warning', `399 sip "${error.message}"`]]);
            else company.log(`sip: ${String(error)}`);
          });
        });
      };
    },
  };
}

async function serve(link: Link, request: Message): Promise<void> {
  const { method } = request;
  const callId = header(request, 'Call-ID');
  const stranded = link.stranded.get(callId);
  // A call without a socket moves to this one once its own person has signed a request. This comes
  // before the lookup below, which then finds the call among the link's own.
  if (stranded) {
    const line = authenticate(link, request);
    if (!line) return;
    if (line.person !== stranded.leg?.party.person) return link.respond(request, 403);
    stranded.moveTo(link);
  }
  const dialog = link.dialogs.get(callId);
  if (dialog) {
    const isChallenged = method === 'REFER' || method === 'INVITE';
    if (isChallenged && !authenticate(link, request)) return;
    return method === 'REFER' ? refer(dialog, request) : dialog.onRequest(request);
  }
  // A tag in To claims a call that exists, and a CANCEL needs one. None was found above, so both
  // get 481 before any method is considered.
  if (method === 'CANCEL' || parameter(header(request, 'To'), 'tag')) return link.respond(request, 481);
  if (method === 'REGISTER') return register(link, request);
  if (method !== 'INVITE') return link.respond(request, method === 'OPTIONS' ? 200 : 405);
  const line = authenticate(link, request);
  if (line) await Dialog.dial(link, request, line.person, line.number);
}
