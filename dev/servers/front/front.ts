import { randomUUID } from 'node:crypto';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import type { Duplex, Writable } from 'node:stream';
import { setTimeout as pause } from 'node:timers/promises';
import { generate } from 'selfsigned';
import { WebSocketServer, type WebSocket } from 'ws';
import type { Arrivals } from './arrivals.ts';
import { json, Refusal, type Answer, type Incoming } from './messages.ts';
import type { Troubles } from './trouble.ts';

/** The operation for a request, before it is carried out. */
export interface Operation {
  name: string;
  run(): Answer | Promise<Answer>;
}

/** One of the company's servers. All share the same port, and each recognises its own requests. */
export interface Server {
  name: string;
  /** Finds the operation for a request; undefined if it is for another server. */
  resolve(incoming: Incoming): Operation | undefined;
  /** Gives the function that accepts a web socket at this address; undefined if it is for another server. */
  accept?(incoming: Incoming): ((socket: WebSocket) => void) | undefined;
  /**
   * Whether the server is only for the user of this machine: closed to pages of other origins, without troubles,
   * and not recorded.
   */
  isPrivate?: boolean;
}

/** A separate system behind the same port, with its own rules for other origins. */
interface Neighbour {
  owns(request: IncomingMessage): boolean;
  handle(request: IncomingMessage, response: ServerResponse): Promise<void>;
  upgrade(request: IncomingMessage, stream: Duplex, head: Buffer): Promise<void>;
}

interface FrontOptions {
  servers: Server[];
  neighbour: Neighbour;
  troubles: Troubles;
  arrivals: Arrivals;
  /** Handles requests that no server knows, such as those for the app's page. */
  otherwise(request: IncomingMessage, response: ServerResponse): Promise<void>;
  /** 0 means any free port. */
  port: number;
  /** Whether to use TLS, with a certificate that is made for this start. */
  secure: boolean;
  log(line: string): void;
}

const maxBody = 32 * 2 ** 20;

/** How late each answer arrives, and each message on a web socket, in ms. The page's own files come at once. */
const lateness = Number(process.env.DRAVIX_LATE ?? 0);

const crossOrigin = {
  'Access-Control-Allow-Methods': 'GET, POST, PUT, DELETE',
  'Access-Control-Allow-Headers':
    'authorization, content-type, accept, cache-control, pragma, if-modified-since, x-vorlund-app, ' +
    'x-vorlund-correlation-id, x-vorlund-tenant, x-vorlund-qxm-authorization, auth_info',
};

/** Opens the port behind which all servers are. */
export async function openFront(options: FrontOptions) {
  const { servers, neighbour, troubles, arrivals, secure, log } = options;
  const sockets = new WebSocketServer({ noServer: true });
  const listener = secure ? createSecureServer(await certificate()) : createServer();
  const connections = new Set<Duplex>();
  let { port } = options;

  listener.on('connection', (connection: Duplex) => {
    connections.add(connection);
    connection.on('close', () => connections.delete(connection));
  });

  listener.on('request', (request: IncomingMessage, response: ServerResponse) => {
    const isNeighbours = neighbour.owns(request);
    if (isNeighbours && request.method !== 'OPTIONS') sendLate(response);
    const served = isNeighbours ? neighbour.handle(request, response) : serve(request, response);
    void served.catch((error: unknown) => {
      log(`${request.method} ${request.url?.split('?')[0]}: ${String(error)}`);
      response.destroy();
    });
  });

  async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const incoming = read(request, secure, await readBody(request));
    const { server, operation } = find(incoming);
    if (server?.isPrivate) return write(response, await finish(operation!));
    const isQuestion = request.method === 'OPTIONS';
    if (!operation && !isQuestion) return options.otherwise(request, response);

    allowOrigin(request, response);
    if (!operation || isQuestion) return write(response, { status: 204, headers: crossOrigin });
    const arrival = arrivals.add({
      server: server!.name,
      name: operation.name,
      url: incoming.origin + request.url,
      headers: request.headers,
      body: incoming.body,
    });
    sendLate(response);
    const trouble = await troubles.meet(server!.name, operation.name);
    if (trouble?.silent) return;
    if (trouble?.cut) return void response.destroy();
    const own = trouble?.answer ?? (await finish(operation));
    arrival.status = own.status ?? 200;
    const late = await troubles.meetAfter(server!.name, operation.name);
    if (late?.silent) return;
    if (late?.cut) return void response.destroy();
    const answer = late?.answer ?? own;
    const trickle = (late ?? trouble)?.trickle;
    if (trickle) await writeSlowly(response, answer, trickle);
    else write(response, answer);
  }

  function find(incoming: Incoming): { server?: Server; operation?: Operation } {
    for (const server of servers) {
      try {
        const operation = server.resolve(incoming);
        if (operation) return { server, operation };
      } catch (error) {
        return { server, operation: { name: incoming.path, run: () => failure(error) } };
      }
    }
    return {};
  }

  async function finish(operation: Operation): Promise<Answer> {
    try {
      return await operation.run();
    } catch (error) {
      if (!(error instanceof Refusal)) log(`${operation.name}: ${String(error)}`);
      return failure(error);
    }
  }

  listener.on('upgrade', (request: IncomingMessage, stream: Duplex, head: Buffer) => {
    sendLate(stream);
    if (neighbour.owns(request)) return void neighbour.upgrade(request, stream, head);
    const incoming = read(request, secure);
    for (const server of servers) {
      const take = server.accept?.(incoming);
      if (take) return void open(server, take);
    }
    stream.end('HTTP/1.1 404 Not Found\r\n\r\n');

    async function open(server: Server, take: (socket: WebSocket) => void): Promise<void> {
      const trouble = await troubles.meet(server.name, 'socket');
      if (trouble?.silent) return;
      if (trouble) stream.destroy();
      else sockets.handleUpgrade(request, stream, head, take);
    }
  });

  async function listen(): Promise<void> {
    await new Promise<void>((resolve, reject) => {
      listener.once('error', reject);
      listener.listen(port, '127.0.0.1', () => {
        listener.off('error', reject);
        resolve();
      });
    });
    ({ port } = listener.address() as AddressInfo);
  }

  /** Breaks all connections and accepts no new ones. */
  async function stop(): Promise<void> {
    if (!listener.listening) return;
    const closed = new Promise((resolve) => listener.close(resolve));
    for (const connection of connections) connection.destroy();
    await closed;
  }

  await listen();
  return { port, listen, stop };
}

/** Has all that is written from now on leave late, in its order. */
function sendLate(stream: Writable): void {
  if (!lateness) return;
  for (const name of ['write', 'end'] as const) {
    const send = stream[name].bind(stream) as (...content: unknown[]) => unknown;
    const sendLater = (...content: unknown[]) => {
      // Told at once: who waits with the next piece for this one's end would have each arrive later than the last.
      const written = typeof content.at(-1) === 'function' && (content.pop() as () => void);
      if (written) setImmediate(written);
      setTimeout(() => stream.destroyed || send(...content), lateness);
      return true;
    };
    Object.assign(stream, { [name]: sendLater });
  }
}

function read(request: IncomingMessage, secure: boolean, bytes = Buffer.alloc(0)): Incoming {
  const origin = `${secure ? 'https' : 'http'}://${request.headers.host ?? 'localhost'}`;
  // Split by hand to keep the path unchanged: `new URL` would resolve dots in it.
  const [path = '/', query = ''] = (request.url ?? '/').split(/\?(.*)/s);
  return {
    method: request.method ?? 'GET',
    origin,
    host: (request.headers.host ?? '').replace(/:\d+$/, ''),
    path,
    query: new URLSearchParams(query),
    headers: request.headers,
    body: bytes.toString(),
    bytes,
  };
}

async function readBody(request: IncomingMessage): Promise<Buffer<ArrayBuffer>> {
  const chunks: Buffer[] = [];
  let length = 0;
  for await (const chunk of request as AsyncIterable<Buffer>) {
    length += chunk.length;
    if (length > maxBody) throw new Error('The body is too long');
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}

/**
 * Allows pages of other origins. The date and the number of an answer have to be named, as such a page couldn't
 * read them otherwise.
 */
function allowOrigin(request: IncomingMessage, response: ServerResponse): void {
  const asked = request.headers['x-vorlund-correlation-id'];
  response.setHeader('x-vorlund-correlation-id', asked ?? randomUUID());
  response.setHeader('Access-Control-Expose-Headers', 'Date, x-vorlund-correlation-id');
  if (!request.headers.origin) return;
  response.setHeader('Access-Control-Allow-Origin', request.headers.origin);
  response.setHeader('Vary', 'Origin');
}

function write(response: ServerResponse, { status = 200, headers, body }: Answer): void {
  response.writeHead(status, headers).end(body);
}

async function writeSlowly(response: ServerResponse, answer: Answer, duration: number): Promise<void> {
  const bytes = Buffer.from(answer.body ?? '');
  const pieces = 20;
  const size = Math.ceil(bytes.length / pieces);
  response.writeHead(answer.status ?? 200, { ...answer.headers, 'Content-Length': bytes.length });
  for (let start = 0; start < bytes.length && !response.destroyed; start += size) {
    response.write(bytes.subarray(start, start + size));
    await pause(duration / pieces);
  }
  response.end();
}

function failure(error: unknown): Answer {
  const code = error instanceof Refusal ? error.status : 500;
  return json({ code, message: error instanceof Error ? error.message : String(error) }, code);
}

async function certificate(): Promise<{ key: string; cert: string }> {
  const made = await generate([{ name: 'commonName', value: 'localhost' }], {
    keyType: 'ec',
    algorithm: 'sha256',
  });
  return { key: made.private, cert: made.cert };
}
