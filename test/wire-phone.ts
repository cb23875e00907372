import { createSocket, type RemoteInfo } from 'node:dgram';
import { once } from 'node:events';
import { expect } from 'vitest';
import { loadMedia, Media } from '../dev/servers/sip/media.ts';
import {
  cseqOf,
  echoed,
  header,
  parse,
  write,
  type Header,
  type Message,
} from '../dev/servers/sip/message.ts';
import { FRAME_MS } from '../dev/servers/sip/samples.ts';

/** Headers and a body in place of the usual ones. */
interface Said {
  headers?: Header[];
  body?: string;
}

/**
 * A phone without any behaviour of its own. It speaks SIP over UDP, and the test decides on each message,
 * including those that no good phone would send. Whoever talks to it hears an echo.
 */
export async function openWirePhone() {
  const socket = createSocket('udp4').bind(0, '127.0.0.1');
  await once(socket, 'listening');
  const { port } = socket.address();
  const arrived: Message[] = [];
  const lines = new Set<Media>();
  let proxy: RemoteInfo | undefined;
  const known = new Set<string>();
  socket.on('message', (data, from) => {
    proxy = from;
    const message = parse(String(data));
    // Over UDP, requests are repeated until they are answered.
    const key = `${message.method} ${header(message, 'Via')}`;
    if (message.method && known.has(key)) return;
    known.add(key);
    arrived.push(message);
    const { number, method } = cseqOf(message);
    // Confirmed, as the response would be repeated otherwise.
    if (message.status! >= 300 && method === 'INVITE') {
      const rest = echoed(message, '').filter(([name]) => name !== 'CSeq');
      const headers: Header[] = [...rest, ['CSeq', `${number} ACK`], ['Max-Forwards', '70']];
      send({ method: 'ACK', target: 'sip:uc.test', headers, body: '' });
    }
  });
  let tick = 0;
  const echo = setInterval(() => {
    const due = Math.floor(performance.now() / FRAME_MS);
    for (tick = Math.max(tick, due - 10); tick < due; tick++)
      for (const line of lines) {
        const frame = line.read();
        if (frame) line.write(frame, tick);
      }
  }, FRAME_MS / 2);

  const send = (message: Message) => socket.send(write(message), proxy!.port, proxy!.address);
  const contact: Header = ['Contact', `<sip:phone@127.0.0.1:${port}>`];
  const sdp: Header = ['Content-Type', 'application/sdp'];
  let calls = 0;
  let ownLine: Media;

  /** Waits for a request by its method, or for a response by its status. Earlier messages are dropped. */
  async function next(...wanted: (string | number)[]): Promise<Message> {
    const isWanted = ({ method, status }: Message) => wanted.includes((method ?? status)!);
    const seen = () => arrived.map(({ method, status }) => method ?? status);
    await expect.poll(seen, { timeout: 20_000, interval: 10 }).toSatisfy(() => arrived.some(isWanted));
    return arrived.splice(0, arrived.findIndex(isWanted) + 1).at(-1)!;
  }

  /** Sends a response. With another tag, it comes from another phone with the same number. */
  function reply(
    request: Message,
    status: number,
    { headers = [], body = '' }: Said = {},
    tag = 'one',
  ): void {
    const route = request.headers.filter(([name]) => name === 'Record-Route');
    const type = body ? [sdp] : [];
    send({ status, headers: [...echoed(request, tag), ...route, contact, ...type, ...headers], body });
  }

  /** Answers an offer and sends sound. Each answer is from a new device with its own certificate. */
  async function answerTo({ body }: Message): Promise<string> {
    const { RTCDtlsTransport } = await loadMedia();
    Object.assign(RTCDtlsTransport, { localCertificate: undefined, localCertificatePromise: undefined });
    const line = new Media('127.0.0.1', () => {});
    lines.add(line);
    return line.answer(body);
  }

  return {
    port,
    next,
    reply,
    answerTo,
    /** Ends the sound of all devices so far. */
    hush(): void {
      lines.forEach((line) => line.close());
      lines.clear();
    },
    /** Answers the next call. */
    async answer(change = (answer: string) => answer) {
      const invite = await next('INVITE');
      const body = change(await answerTo(invite));
      reply(invite, 200, { body });
      await next('ACK');
      return { invite, body };
    },
    /** Sends a request in the call that the other side has begun with this INVITE. */
    request(invite: Message, method: string, { headers = [], body = '' }: Said = {}): void {
      const routes = invite.headers.filter(([name]) => name === 'Record-Route');
      send({
        method,
        target: /<([^>]*)>/.exec(header(invite, 'Contact'))![1]!,
        headers: [
          ['Via', `SIP/2.0/UDP 127.0.0.1:${port};branch=z9hG4bK${++calls}`],
          ...routes.map(([, value]): Header => ['Route', value]),
          ['From', `${header(invite, 'To')};tag=one`],
          ['To', header(invite, 'From')],
          ['Call-ID', header(invite, 'Call-ID')],
          ['CSeq', `${calls} ${method}`],
          ['Max-Forwards', '70'],
          contact,
          ...(body ? [sdp] : []),
          ...headers,
        ],
        body,
      });
    },
    /** Calls a number. */
    async call(number: string, at: number, from: string, headers: Header[] = []): Promise<void> {
      proxy = { address: '127.0.0.1', port: at, family: 'IPv4', size: 0 };
      ownLine = new Media('127.0.0.1', () => {});
      lines.add(ownLine);
      send({
        method: 'INVITE',
        target: `sip:${number}@uc.test`,
        headers: [
          ['Via', `SIP/2.0/UDP 127.0.0.1:${port};branch=z9hG4bK${++calls}`],
          ['From', `${from};tag=one`],
          ['To', `<sip:${number}@uc.test>`],
          ['Call-ID', `call${calls}`],
          ['CSeq', `${calls} INVITE`],
          ['Max-Forwards', '70'],
          contact,
          sdp,
          ...headers,
        ],
        body: await ownLine.offer(),
      });
    },
    /** Waits until somebody takes its call. There is no sound before `begin`. */
    async answered() {
      const answer = await next(200);
      const [to, from] = [header(answer, 'From').replace(';tag=one', ''), header(answer, 'To')];
      const rest = answer.headers.toReversed().filter(([name]) => !['From', 'To'].includes(name));
      /** As if the other side had made the call: `request` goes by that. */
      const invite: Message = { ...answer, headers: [['From', from], ['To', to], ...rest] };
      this.request(invite, 'ACK');
      const begin = async () => {
        await ownLine.accept(answer.body);
        return ownLine.answerAgain('');
      };
      return { invite, begin };
    },
    close(): void {
      clearInterval(echo);
      this.hush();
      socket.close();
    },
  };
}
