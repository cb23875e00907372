import { readFile } from 'node:fs/promises';
import { setTimeout as delay } from 'node:timers/promises';
import { buildSettings } from '../../../www/start/settings.ts';
import { enter, holderOf, type Collaboration } from '../company/channels.ts';
import { findPerson, type Company } from '../company/company.ts';
import type { Person } from '../company/people.ts';
import { portrait } from '../company/portrait.ts';
import type { Server } from '../front/front.ts';
import { json, parse, Refusal, type Answer, type Incoming } from '../front/messages.ts';
import { routesOf } from '../front/routes.ts';
import { inTexts } from '../service/operations/operation.ts';
import { apiRoutes } from './api.ts';
import { serveLive } from './live.ts';
import { serveRoom } from './meets.ts';
import { jpeg, paintCover } from './pictures.ts';

type Params = Record<string, string>;
type Route = (incoming: Incoming, params: Params) => Answer | Promise<Answer>;

/** A delay in ms that is longer than any client waits. */
const SLOW = 20_000;

const policy = "default-src 'none'; script-src 'self'; style-src 'self'; img-src 'self'; connect-src 'self'";

/** The service for team channels: its API, its pictures, its web SDK, and the page that the SDK shows. */
export function collaborationServer(company: Company): Server {
  const service = company.collaboration;

  const withToken =
    (
      route: (person: Person, incoming: Incoming, params: Params) => Answer | Promise<Answer>,
      inQuery = false,
    ): Route =>
    (incoming, params) => {
      const bearer = /^Bearer (.+)/.exec(incoming.headers.authorization ?? '')?.[1];
      const person = holderOf(service, (inQuery && incoming.query.get('access_token')) || bearer);
      if (person) return route(person, incoming, params);
      // An invalid token is reported differently for reading and writing.
      const isRead = incoming.method === 'GET';
      return json(isRead ? { error: 'invalid_token' } : { code: 'RESPONSE_ERROR_INVALID_TOKEN' }, 401);
    };

  const routes = routesOf<Route>({
    'GET /api/js/davava-latest.js': () => sdk(service),
    'GET /svc/web/channel': () => file('channel.html', 'text/html'),
    'GET /svc/web/channel.js': () => file('channel.js', 'text/javascript'),
    'GET /svc/web/channel.css': () => file('channel.css', 'text/css'),
    'GET /svc/web/meet': () => file('meet.html', 'text/html'),
    'GET /svc/web/meet.js': () => file('meet.js', 'text/javascript'),
    'GET /svc/web/meet.css': () => file('meet.css', 'text/css'),
    'POST /svc/native/setup': ({ body }) => admitSdk(service, parse(body)),
    'GET /svc/files/:key': (_, { key }) => download(service, key!),
    'GET /svc/covers/:id/:version': withToken((person, _, { id }) => {
      const { channel } = enter(service, id, person, 'invited');
      return jpeg(channel.cover ?? paintCover(Number(channel.id.slice(1))));
    }, true),
    'GET /svc/pictures/:login': withToken((_person, _, { login }) => {
      const person = findPerson(company, login!);
      const picture = person && (service.pictures.get(person) ?? person.picture);
      if (picture === undefined) throw new Refusal(404, 'There is no picture');
      return jpeg(typeof picture === 'number' ? portrait(picture) : picture);
    }, true),
    ...Object.fromEntries(
      Object.entries(apiRoutes).map(([name, api]) => [
        name,
        withToken(async (person, incoming, params) => {
          const data = await api({ company, service, person, incoming, params });
          if (!data) return { status: 204 };
          const isEmpty = Object.values(data).flat().length === 0;
          return json({ code: 'RESPONSE_SUCCESS', data: isEmpty ? null : inTexts(data) });
        }),
      ]),
    ),
  });

  return {
    name: 'collaboration',
    resolve(incoming) {
      const found = routes(incoming.method, incoming.path);
      return found && { name: found.name, run: () => found.handler(incoming, found.params) };
    },
    accept({ path, origin }) {
      if (path === '/svc/room') return (socket) => serveRoom(company, socket);
      return path === '/svc' ? (socket) => serveLive(service, origin, socket) : undefined;
    },
  };
}

async function file(name: string, type: string): Promise<Answer & { body: string }> {
  return {
    headers: { 'Content-Type': `${type}; charset=utf-8`, 'Content-Security-Policy': policy },
    body: await readFile(new URL(`web/${name}`, import.meta.url), 'utf8'),
  };
}

async function sdk({ faults, clientId, orgId }: Collaboration): Promise<Answer> {
  if (faults.sdk === 'missing') throw new Refusal(404, 'There is no SDK');
  if (faults.sdk === 'slow') await delay(SLOW, undefined, { ref: false });
  const script = await file('sdk.js', 'text/javascript');
  return { ...script, body: script.body.replace('CLIENT_ID', clientId).replace('ORG_ID', orgId) };
}

/** Checks the app's name and secret, without which the native SDK does nothing for a user. */
function admitSdk(service: Collaboration, { clientId, secret }: Record<string, unknown>): Answer {
  if (clientId !== service.clientId || secret !== buildSettings.davavaSdkSecret)
    throw new Refusal(403, 'Unknown client');
  return json({ code: 'RESPONSE_SUCCESS' });
}

function download(service: Collaboration, key: string): Answer {
  const found = [...service.channels.values()].flatMap(({ files }) => files).find((each) => each.key === key);
  if (!found) throw new Refusal(404, 'There is no such file');
  const disposition = `attachment; filename*=UTF-8''${encodeURIComponent(found.name)}`;
  return {
    headers: { 'Content-Type': 'application/octet-stream', 'Content-Disposition': disposition },
    body: found.bytes,
  };
}
