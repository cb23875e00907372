import { request as plainRequest, type IncomingHttpHeaders } from 'node:http';
import { setTimeout as pause } from 'node:timers/promises';
import { WebSocket } from 'ws';

/** A small client for tests. It writes the protocol by hand, and uses nothing of the app or the servers. */
export interface Reply {
  status: number;
  headers: IncomingHttpHeaders;
  bytes: Buffer;
  text: string;
  /** The parsed body; undefined if it is empty. */
  json: any;
}

interface Ask {
  /** The credentials as "user:password". */
  as?: string;
  headers?: Record<string, string>;
  body?: string | object;
}

/** Sends "GET /path" to a server on loopback. */
export function ask(port: number, what: string, { as, headers = {}, body }: Ask = {}): Promise<Reply> {
  const [method = 'GET', path = '/'] = what.split(' ');
  const content = typeof body === 'object' ? JSON.stringify(body) : (body ?? '');
  headers = { 'content-length': String(Buffer.byteLength(content)), ...headers };
  if (as) headers = { authorization: `Basic ${Buffer.from(as).toString('base64')}`, ...headers };
  return new Promise((resolve, reject) => {
    const request = plainRequest({ host: '127.0.0.1', port, method, path, headers }, async (response) => {
      const chunks: Buffer[] = [];
      for await (const chunk of response) chunks.push(chunk as Buffer);
      const bytes = Buffer.concat(chunks);
      const text = bytes.toString();
      resolve({
        status: response.statusCode!,
        headers: response.headers,
        bytes,
        text,
        get json() {
          return text ? JSON.parse(text) : undefined;
        },
      });
    });
    request.on('error', reject);
    request.end(content);
  });
}

/** Sends a servlet request and gives the parsed reply. The class is derived from the method unless it is given. */
export async function servlet(port: number, method: string, req: object = {}, as = 'ann:pw1', name = '') {
  const body = {
    class: name || `com.vorlund.kvt.ws.model.${method[0]!.toUpperCase()}${method.slice(1)}`,
    method,
    req,
  };
  const reply = await ask(port, 'POST /kvt/json/JsonServlet', {
    as,
    headers: { 'content-type': 'application/json' },
    body,
  });
  return reply.json;
}

type Message = Record<string, any>;

/** A web socket of a device. Messages are kept until the test takes them. */
export class Device {
  readonly received: Message[] = [];
  isClosed = false;
  private socket: WebSocket;

  constructor(port: number, key = 'device-1') {
    this.socket = new WebSocket(`ws://127.0.0.1:${port}/?S_VER=2&S_KEY=${key}`);
    // The server writes its messages' numbers as texts, and takes only numbers.
    const read = (name: string, value: unknown) => (name === 'wspSeq' ? Number(value) : value);
    this.socket.on('message', (data) => this.received.push(JSON.parse(String(data), read) as Message));
    this.socket.on('close', () => (this.isClosed = true));
    this.socket.on('error', () => {});
  }

  send(message: object): void {
    this.socket.send(JSON.stringify(message));
  }

  /** Takes the first message with all these fields, and leaves those before it. */
  async take(fields: Message): Promise<Message> {
    for (let tries = 0; tries < 400; tries++) {
      const at = this.received.findIndex((message) =>
        Object.entries(fields).every(([key, value]) => message[key] === value),
      );
      if (at >= 0) return this.received.splice(at, 1)[0]!;
      await pause(5);
    }
    throw new Error(`No ${JSON.stringify(fields)} came, only ${JSON.stringify(this.received)}`);
  }

  /** Waits until the server asks for a login, then logs in. */
  async attach(user = 'ann', passwd = 'pw1', wspSeq = 0): Promise<Message> {
    const question = await this.take({ source: 'wsp' });
    if (!question.nonce) throw new Error('The server didn’t ask for a login first');
    this.send({
      dest: 'proxy',
      user,
      passwd,
      clientType: 'test/1',
      WspCommand: 'attach',
      capabilities: 'reliable',
      wspSeq,
    });
    return this.take({ service: 'loginResponse' });
  }

  /** Logs in and registers for all services, as an app does. */
  async start(user = 'ann', passwd = 'pw1'): Promise<this> {
    await this.attach(user, passwd);
    this.send({ dest: 'notif', command: 2000, tenant: 't1', message: { addressUuid: 'c100' } });
    this.send({ dest: 'chat', service: 'registerChatService', message: {}, wspSeq: 0 });
    const message = { enableFlag: true };
    this.send({ dest: 'callNotif', service: 'subscribeForCallNotifications', message, wspSeq: 0 });
    await this.take({ service: 'registeredChatService' });
    await this.take({ service: 'subscribeForCallNotificationsResponse' });
    return this;
  }

  close(): void {
    this.socket.terminate();
  }
}
