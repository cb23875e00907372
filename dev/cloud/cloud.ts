import { randomBytes } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { createServer, type Server } from 'node:https';
import type { AddressInfo } from 'node:net';
import { generate } from 'selfsigned';
import { authenticationRoutes } from './authentication.ts';
import { chatRoutes } from './chat.ts';
import { directoryRoutes } from './directory.ts';
import { gatewayRoutes, mediaRoutes, presenceRoutes, workflowRoutes } from './others.ts';
import type { Contact, Person } from './people.ts';
import { Rooms } from './rooms.ts';
import { Tokens, type Grant } from './tokens.ts';
import { findRoute, Refusal, Reply, type Call, type Handler, type Routes } from './wire.ts';

export interface Media {
  type: string;
  bytes: Buffer;
}

export interface Command {
  commandId: string;
  accountId: string;
  description: string;
  parameters: { parameterId: string; required: boolean }[];
  /** "workflow" for one that starts the activity in its parameters. */
  referenceCommandId?: string;
  referenceCommandParameters?: { parameterId: string; value: string }[];
}

/** What makes a service misbehave, for as long as it is set. */
export interface Trouble {
  /** Answers with this status. */
  status?: number;
  /** So many times, then no more. */
  times?: number;
  /** Milliseconds before each answer. `Infinity` never answers. */
  delay?: number;
}

/** One request as the platform saw it. */
export interface Seen {
  service: string;
  method: string;
  /** With its query, as it was written. */
  path: string;
  status: number;
  correlationId?: string;
}

export interface CloudOptions {
  people: Person[];
  contacts?: Contact[];
  commands?: Command[];
  /** The services' hosts are `<service>.<domain>`. It may hold a port. */
  domain: string;
  /** 0, the default, takes a free port. */
  port?: number;
}

const versions: Record<string, string> = {
  director: '2018-07-01',
  'gcp-gateway': '2018-05-27',
  router: '2018-03-03',
};
const defaultVersion = '2017-09-01';
const methods = 'GET, POST, PUT, PATCH, DELETE, HEAD';
/** Above what any service takes; what a service itself finds too large it refuses by its own rule. */
const largestBody = 64 * 1024 * 1024;
const openRoutes = ['POST /token', 'POST /guest/token', 'POST /authorize', 'GET /_spec', 'GET /_status'];

/** The cloud platform: its state, and its services behind one TLS port on loopback. */
export class Platform {
  domain: string;
  people: Person[];
  contacts: Contact[];
  commands: Command[];
  tokens = new Tokens();
  rooms = new Rooms();
  photos = new Map<string, Media>();
  recordings = new Map<string, Media>();
  /** Accounts that let guests in. */
  guestAccounts = new Set<string>();
  /** What users may do beyond what the services themselves grant. */
  policies = [{ resource: /\/messages\//, action: 'PUT' }];
  /** What the director names beside the usual hosts. */
  hosts: { name: string; host: string }[] = [];
  troubles = new Map<string, Trouble>();
  seen: Seen[] = [];

  #links = new Map<string, Media>();
  #services: Record<string, Routes>;

  constructor({ people, contacts = [], commands = [], domain }: CloudOptions) {
    this.domain = domain;
    this.people = people;
    this.contacts = contacts;
    this.commands = commands;
    this.#services = {
      director: { 'GET /services': () => ({ _embedded: { items: this.hosts } }) },
      authentication: authenticationRoutes(this),
      chat: chatRoutes(this),
      admin: directoryRoutes(this),
      presence: presenceRoutes(this),
      media: mediaRoutes(this),
      workflow: workflowRoutes(this),
      'gcp-gateway': gatewayRoutes(this),
    };
  }

  /** An address that an image or a player can load without a token. */
  linkTo(media: Media): string {
    const known = [...this.#links].find(([, linked]) => linked === media)?.[0];
    const secret = known ?? randomBytes(16).toString('hex');
    this.#links.set(secret, media);
    return `https://media.${this.domain}/${defaultVersion}/links/${secret}`;
  }

  async handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { method = 'GET', url = '/', headers } = request;
    const allowed = { 'Access-Control-Allow-Origin': headers.origin ?? '*', Vary: 'Origin' };
    if (method === 'OPTIONS') {
      const asked = headers['access-control-request-headers'] ?? '';
      response.writeHead(204, {
        ...allowed,
        'Access-Control-Allow-Methods': methods,
        'Access-Control-Allow-Headers': asked,
        'Access-Control-Max-Age': 600,
      });
      response.end();
      return;
    }
    const service = this.#serviceOf(headers.host ?? '');
    const body = await bodyOf(request);
    const reply = await this.#answer(service, method, url, headers, body).catch(refusalReply);
    const correlationId = headers['x-vorlund-correlation-id'] as string | undefined;
    this.seen.push({ service, method, path: url, status: reply.status, correlationId });
    const isBinary = Buffer.isBuffer(reply.body);
    const content = reply.body === undefined || isBinary ? reply.body : JSON.stringify(reply.body);
    response.writeHead(reply.status, {
      ...allowed,
      ...(content !== undefined && { 'Content-Type': 'application/json; charset=utf-8' }),
      ...reply.headers,
    });
    response.end(content);
  }

  /** "chat-x.dev.<domain>" is the chat service at stage x of the tenant "dev". */
  #serviceOf(host: string): string {
    const label = host.split('.')[0]!;
    return (
      Object.keys(this.#services).find((name) => label === name || label.startsWith(`${name}-`)) ?? label
    );
  }

  async #answer(
    service: string,
    method: string,
    url: string,
    headers: Call['headers'],
    body: Buffer,
  ): Promise<Reply> {
    await this.#makeTrouble(service);
    const { pathname, searchParams: query } = new URL(url, 'https://cloud');
    const version = versions[service] ?? defaultVersion;
    const path = pathname.startsWith(`/${version}/`) ? pathname.slice(version.length + 1) : undefined;
    const unknown = new Refusal(501, 'NotImplemented', `${service}: ${method} ${pathname}`);
    if (!path || !this.#services[service]) throw unknown;

    const linked = service === 'media' && this.#links.get(/^\/links\/(\w+)$/.exec(path)?.[1] ?? '');
    if (linked) return new Reply(200, linked.bytes, { 'Content-Type': linked.type });

    const caller = this.tokens.grantOf(headers.authorization);
    if (!caller && !openRoutes.includes(`${method} ${path}`)) {
      throw new Refusal(401, 'InvalidToken', 'The access token is missing, unknown or expired');
    }
    const description: Record<string, Handler> = {
      'GET /_status': () => ({ status: 'OK' }),
      'GET /_spec': () => ({ openapi: '3.0.0', paths: Object.keys(this.#services[service]!) }),
    };
    const route = findRoute({ ...this.#services[service], ...description }, method, path);
    if (!route) throw unknown;
    const value = await route({
      method,
      path,
      query,
      headers,
      body,
      caller: caller as Grant,
      self: pathname,
    });
    return value instanceof Reply ? value : new Reply(200, value);
  }

  async #makeTrouble(service: string): Promise<void> {
    const trouble = this.troubles.get(service);
    if (!trouble) return;
    const { status, times = Infinity, delay = 0 } = trouble;
    if (times <= 1) this.troubles.delete(service);
    else trouble.times = times - 1;
    if (delay === Infinity) await new Promise(() => {});
    await new Promise((resolve) => setTimeout(resolve, delay));
    if (status) throw new Refusal(status, 'Trouble', 'The service was told to refuse');
  }
}

async function bodyOf(request: IncomingMessage): Promise<Buffer> {
  const parts: Buffer[] = [];
  let length = 0;
  for await (const part of request as AsyncIterable<Buffer>) {
    length += part.length;
    if (length <= largestBody) parts.push(part);
  }
  return Buffer.concat(parts);
}

function refusalReply(error: unknown): Reply {
  if (error instanceof Refusal) return new Reply(error.status, { name: error.name, message: error.message });
  if (error instanceof URIError) return new Reply(400, { name: 'BadRequest', message: error.message });
  console.error(error);
  return new Reply(500, { name: 'InternalError', message: String(error) });
}

/** Starts the platform. A browser finds every host of its domain here when told to resolve them so. */
export async function startCloud(options: CloudOptions) {
  const platform = new Platform(options);
  const { private: key, cert } = await generate([{ name: 'commonName', value: 'localhost' }]);
  const server: Server = createServer({ key, cert }, (request, response) => {
    // A client that goes away in the middle of its request gets nothing.
    platform.handle(request, response).catch(() => response.destroy());
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(options.port ?? 0, '127.0.0.1', resolve);
  });
  const { port } = server.address() as AddressInfo;
  return {
    platform,
    port,
    /** What Chromium needs to be started with. */
    browserArgs: [
      '--ignore-certificate-errors',
      `--host-resolver-rules=MAP *.${options.domain} 127.0.0.1:${port}`,
    ],
    close() {
      server.closeAllConnections();
      return new Promise((resolve) => server.close(resolve));
    },
  };
}
