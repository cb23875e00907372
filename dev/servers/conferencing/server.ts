import { readFile } from 'node:fs/promises';
import type { Company } from '../company/company.ts';
import { notFound, whoIsIn } from '../company/meets.ts';
import type { Server } from '../front/front.ts';
import { json, Refusal, type Answer, type Incoming } from '../front/messages.ts';
import { inTexts } from '../service/operations/operation.ts';
import { routesOf } from '../front/routes.ts';
import { openBridge } from './bridge.ts';
import { takeSeat } from './room.ts';

type Route = (incoming: Incoming, params: Record<string, string>) => Answer | Promise<Answer>;

const policy =
  "default-src 'none'; script-src 'self'; style-src 'self'; connect-src 'self'; img-src 'self'; media-src blob:";

/** The site's conferencing server: the status of its meets, their page, and the bridge for phones. */
export function conferencingServer(company: Company): Server {
  const { conferencing } = company;
  let lastProcess = 7000;
  openBridge(company);

  function admit(id: string | undefined, personalId: string | null | undefined) {
    const meet = conferencing.meets.get(id ?? '');
    if (!meet) throw notFound(conferencing);
    const attendee = meet.attendees.find((each) => each.personalId === personalId);
    if (!attendee) throw new Refusal(403, 'Nobody in this meeting has that personal id');
    return { meet, attendee };
  }

  const routes = routesOf<Route>({
    'GET /conf/:id/status': (incoming, { id }) => {
      const { meet } = admit(id, loginOf(incoming));
      const participants = whoIsIn(meet);
      const answer = {
        meetingstatus: meet.isExpired ? 'Expired' : 'Active',
        issharingon: participants.some(({ sharing }) => sharing),
        subject: meet.name,
        _embedded: { participants },
      };
      return json(inTexts(answer));
    },
    'GET /conf/:id/participants': (incoming, { id }) =>
      json(inTexts(whoIsIn(admit(id, loginOf(incoming)).meet))),
    'GET /qepuser/cgi-bin/:id/registeredList.cgi': ({ query }, { id }) => {
      if (query.get('reqNum') !== '12') throw new Refusal(400, 'Unknown request');
      if (!conferencing.meets.has(id!)) throw notFound(conferencing);
      const process = conferencing.switches.createFail ? 'Create_Fail' : ++lastProcess;
      return {
        headers: { 'Content-Type': 'text/plain' },
        body: `OK request 12 conference ${id} sharing process ${process}\n`,
      };
    },
    'GET /wd/:id/:language/join': ({ query }, { id }) => {
      admit(id, query.get('pid'));
      return file('join.html', 'text/html');
    },
    'GET /conf/web/join.css': () => file('join.css', 'text/css'),
    'GET /conf/web/join.js': () => file('join.js', 'text/javascript'),
    'GET /conf/web/room.js': () => file('room.js', 'text/javascript'),
    // The page keeps this request open, so the server knows that it is there.
    'GET /conf/web/open.gif': () => new Promise<never>(() => {}),
  });

  return {
    name: 'conferencing',
    resolve(incoming) {
      const found = routes(incoming.method, incoming.path);
      return found && { name: found.name, run: () => found.handler(incoming, found.params) };
    },
    accept({ path, query }) {
      const id = /^\/conf\/(\d+)\/room$/.exec(path)?.[1];
      if (!id) return undefined;
      return (socket) => {
        try {
          const { meet, attendee } = admit(id, query.get('pid'));
          takeSeat(meet.room, socket, attendee.personalId, attendee.name);
        } catch {
          socket.close();
        }
      };
    },
  };
}

/** The personal id in the request's credentials, which have an empty password. */
function loginOf({ headers }: Incoming): string | undefined {
  const [, code = ''] = /^Basic (\S+)$/.exec(headers.authorization ?? '') ?? [];
  return /^(\d+):$/.exec(Buffer.from(code, 'base64').toString())?.[1];
}

async function file(name: string, type: string): Promise<Answer> {
  return {
    headers: { 'Content-Type': `${type}; charset=utf-8`, 'Content-Security-Policy': policy },
    body: await readFile(new URL(`web/${name}`, import.meta.url), 'utf8'),
  };
}
