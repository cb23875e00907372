import { randomBytes } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { createServer, type Server } from 'node:https';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { generate } from 'selfsigned';
import { Arrivals } from '../front/arrivals.ts';
import type { Answer } from '../front/messages.ts';
import { Troubles } from '../front/trouble.ts';
import { Assist } from './assist.ts';
import { authenticationRoutes } from './authentication.ts';
import { chatRoutes } from './chat.ts';
import { activityRoutes, commandRoutes } from './commands.ts';
import { directoryRoutes } from './directory.ts';
import { notificationRoutes } from './notifications.ts';
import { gatewayRoutes, mediaRoutes, presenceRoutes, webhookRoutes } from './others.ts';
import type { Contact, Person } from './people.ts';
import { askedHost, isForCloud, placeOf, type Place } from './place.ts';
import { Publisher } from './publisher.ts';
import { Rooms } from './rooms.ts';
import { Tokens, type Grant } from './tokens.ts';
import { findRoute, Refusal, Reply, written, type Call, type Routes } from './wire.ts';

interface Media {
  type: string;
  bytes: Buffer;
}

export interface Command {
  commandId: string;
  accountId: string;
  description: string;
  parameters: { parameterId: string; required: boolean }[];
  /** "workflow" for a command that starts the activity named in its parameters. */
  referenceCommandId?: string;
  referenceCommandParameters?: { parameterId: string; value: string }[];
}

interface CloudOptions {
  people: Person[];
  contacts?: Contact[];
  commands?: Command[];
  /** The services' hosts are `<service>.<domain>`. The domain may include a port. */
  domain: string;
  /** By default 0, which takes a free port. */
  port?: number;
}

const versions: Record<string, string> = {
  director: '2018-07-01',
  'gcp-gateway': '2018-05-27',
  router: '2018-03-03',
};
const defaultVersion = '2017-09-01';
const methods = 'GET, POST, PUT, PATCH, DELETE, HEAD';
/**
 * The largest body that is read, in bytes. It is above the limits of all services, so that each can refuse by its
 * own rule.
 */
const largestBody = 64 * 1024 * 1024;
const openRoutes = [
  'POST /token',
  'POST /guest/token',
  'POST /authorize',
  'GET /_spec',
  'GET /_status',
  'GET /links/:',
];

/** The cloud platform: its state, and its services behind one TLS port on loopback. */
export class Platform {
  domain: string;
  people: Person[];
  contacts: Contact[];
  commands: Command[];
  tokens = new Tokens();
  rooms = new Rooms((change, userIds) => this.publisher.publish(change, ({ userId }) => userIds.has(userId)));
  assist = new Assist(this.rooms);
  photos = new Map<string, Media>();
  recordings = new Map<string, Media>();
  /** The webhooks of bots, by name: what the workflow service does with their requests. */
  webhooks = new Map<string, (call: Call) => void>();
  /** The accounts that admit guests. */
  guestAccounts = new Set<string>();
  /** What users may do in addition to what the services themselves allow. */
  policies = [{ resource: /\/messages\//, action: 'PUT' }];
  /** The hosts that the director names in addition to the usual ones. */
  hosts: { name: string; host: string }[] = [];
  /** Every request as it came, and every MQTT packet. */
  arrivals = new Arrivals();
  /** Troubles "at" the cloud, at a service ("chat") or at one of its routes ("chat POST /conversations/:/messages"). */
  troubles = new Troubles();
  publisher = new Publisher(this.arrivals);

  #links = new Map<string, Media>();
  #services: Record<string, Routes>;
  /** Routes that every service has. */
  #common: Routes = {
    'GET /_status': () => ({ status: 'OK' }),
    'GET /_spec': () => ({ openapi: '3.0.0' }),
    'GET /links/:': (_, secret) => {
      const linked = this.#links.get(secret!);
      if (!linked) throw new Refusal(404, 'NotFound', 'The link leads nowhere');
      return new Reply(200, linked.bytes, { 'Content-Type': linked.type });
    },
  };

  constructor({ people, contacts = [], commands = [], domain }: CloudOptions) {
    this.domain = domain;
    this.people = people;
    this.contacts = contacts;
    this.commands = commands;
    this.#services = {
      director: { 'GET /services': () => ({ _embedded: { items: this.hosts } }) },
      authentication: authenticationRoutes(this),
      chat: { ...chatRoutes(this), ...commandRoutes(this) },
      admin: directoryRoutes(this),
      presence: presenceRoutes(this),
      media: mediaRoutes(this),
      workflow: { ...webhookRoutes(this), ...activityRoutes(this) },
      notifications: notificationRoutes(this),
      'gcp-gateway': gatewayRoutes(this),
    };
  }

  /** The address of a service. The host is the one that the client has used. */
  addressOf = (service: string, _host?: string): string => `https://${service}.${this.domain}`;

  askedAddressOf(service: string): string {
    return this.addressOf(service, askedHost.getStore());
  }

  /** An address from which an image or a player can load a file without a token. */
  linkTo(media: Media): string {
    const known = [...this.#links].find(([, linked]) => linked === media)?.[0];
    const secret = known ?? randomBytes(16).toString('hex');
    this.#links.set(secret, media);
    return `${this.askedAddressOf('media')}/${defaultVersion}/links/${secret}`;
  }

  /** Whether a request on a port that is shared with others is for the platform. */
  owns(request: IncomingMessage): boolean {
    return isForCloud(request, this.domain);
  }

  handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    return askedHost.run(request.headers.host, () => this.#reply(request, response));
  }

  async #reply(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { method = 'GET', headers } = request;
    response.setHeader('Access-Control-Allow-Origin', headers.origin ?? '*');
    response.setHeader('Vary', 'Origin');
    if (method === 'OPTIONS') {
      response.writeHead(204, {
        'Access-Control-Allow-Methods': methods,
        'Access-Control-Allow-Headers': headers['access-control-request-headers'] ?? '',
        'Access-Control-Max-Age': 600,
      });
      response.end();
      return;
    }
    const place = placeOf(request);
    if (place.url.startsWith('/push?')) {
      const device = new URLSearchParams(place.url.slice('/push?'.length)).get('device');
      return this.publisher.openPhone(device ?? '', response);
    }
    const reply = await this.#serve(method, headers, place, await bodyOf(request));
    if (reply === 'silence') return;
    if (reply === 'cut') return void response.destroy();
    const isWritten = reply.body === undefined || Buffer.isBuffer(reply.body);
    response.writeHead(reply.status, {
      ...(reply.body !== undefined && { 'Content-Type': 'application/json; charset=utf-8' }),
      ...reply.headers,
    });
    response.end(isWritten ? reply.body : written(reply.body));
  }

  async #serve(
    method: string,
    headers: Call['headers'],
    place: Place,
    body: Buffer,
  ): Promise<Reply | 'silence' | 'cut'> {
    const { address, url } = place;
    const { pathname: self, searchParams: query } = new URL(url, 'https://cloud');
    const service = this.#serviceOf(place);
    const version = versions[service] ?? defaultVersion;
    const path = self.startsWith(`/${version}/`) ? self.slice(version.length + 1) : '';
    const route = findRoute({ ...this.#services[service], ...this.#common }, method, path);
    const name = `${service} ${route?.name ?? `${method} ${self}`}`;
    const arrived = { server: 'cloud', name, url: address + url, headers, body: body.toString() };
    const arrival = this.arrivals.add(arrived);

    const trouble = await this.troubles.meet('cloud', service, name);
    if (trouble?.silent) return 'silence';
    if (trouble?.cut) return 'cut';
    const answer = async (): Promise<Reply> => {
      if (trouble?.answer) return troubleReply(trouble.answer);
      if (!route) throw new Refusal(501, 'NotImplemented', name);
      const caller = this.tokens.grantOf(headers.authorization);
      if (!caller && !openRoutes.includes(route.name)) {
        throw new Refusal(401, 'InvalidToken', 'The access token is missing, unknown or expired');
      }
      const call = { method, path, query, headers, body, caller: caller as Grant, self, address };
      const value = await route.run(call);
      return value instanceof Reply ? value : new Reply(200, value);
    };
    const reply = await answer().catch(refusalReply);
    arrival.status = reply.status;
    const late = await this.troubles.meetAfter('cloud', service, name);
    if (late?.silent) return 'silence';
    if (late?.cut) return 'cut';
    return late?.answer ? troubleReply(late.answer) : reply;
  }

  /** Accepts a client's web socket, unless there is trouble "at" the "notifications socket". */
  async upgrade(request: IncomingMessage, stream: Duplex, head: Buffer): Promise<void> {
    stream.on('error', () => {});
    const place = placeOf(request);
    const service = this.#serviceOf(place);
    const name = `${service} socket`;
    this.arrivals.add({ server: 'cloud', name, url: place.address + place.url, body: '' });
    const trouble = await this.troubles.meet('cloud', service, name);
    if (trouble?.silent) return;
    if (trouble) stream.destroy();
    else await this.publisher.accept(request, place.url, stream, head);
  }

  /** The service that a host's first part names: "chat-x" is the chat service at stage x. */
  #serviceOf({ service: label }: Place): string {
    const names = Object.keys(this.#services);
    return names.find((name) => label === name || label.startsWith(`${name}-`)) ?? label;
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

const troubleReply = ({ status = 200, headers, body }: Answer) =>
  new Reply(status, body === undefined ? undefined : Buffer.from(body), headers);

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
    // Nobody gets an answer if the client has gone away during its request.
    platform.handle(request, response).catch(() => response.destroy());
  });
  server.on('upgrade', (request, stream: Duplex, head) => void platform.upgrade(request, stream, head));
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(options.port ?? 0, '127.0.0.1', resolve);
  });
  const { port } = server.address() as AddressInfo;
  return {
    platform,
    port,
    /** The options with which Chromium must be started. */
    browserArgs: [
      '--ignore-certificate-errors',
      `--host-resolver-rules=MAP *.${options.domain} 127.0.0.1:${port}`,
    ],
    async close() {
      await platform.publisher.close();
      server.closeAllConnections();
      return new Promise((resolve) => server.close(resolve));
    },
  };
}
