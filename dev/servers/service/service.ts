/*
 * Turns requests to the customer's site into named operations and passes web sockets on. Resolving
 * only picks the operation: the person behind a request is looked up when its run is called.
 * Candidates are tried in a fixed order, open routes first, then recording redirects, the servlet
 * address and the REST routes, and the first match wins.
 */
import { accountOf } from '../company/account.ts';
import type { Company } from '../company/company.ts';
import type { Operation, Server } from '../front/front.ts';
import { json, Refusal, type Answer, type Incoming } from '../front/messages.ts';
import { routesOf } from '../front/routes.ts';
import type { Arrivals } from '../front/arrivals.ts';
import type { Troubles } from '../front/trouble.ts';
import { personOf } from './credentials.ts';
import type { Context } from './operations/operation.ts';
import { openRoutes } from './open.ts';
import { restRoutes } from './rest.ts';
import { resolveServlet } from './servlet.ts';
import { serveSocket } from './socket.ts';

/** The server of the customer's site: accounts, directory, statuses, calls, and the web socket. */
export function serviceServer(company: Company, arrivals: Arrivals, troubles: Troubles): Server {
  const open = routesOf(openRoutes);
  const rest = routesOf(restRoutes);
  return {
    name: 'service',
    resolve(incoming: Incoming): Operation | undefined {
      const { method, path, origin, body } = incoming;
      const free = open(method, path);
      if (free) {
        const { name, handler, params } = free;
        return { name, run: () => handler({ company, incoming, params }) };
      }
      const remote = path === '/' && incoming.query.get('kivourl');
      if (remote) return { name: 'GET kivourl', run: () => redirect(remote, origin) };
      if (!path.startsWith('/kvt/')) return undefined;

      // Called from within run, not while resolving, so a request whose person can't be found
      // still has an operation with a name.
      const enter = (): Context => {
        const person = personOf(company, incoming);
        return { company, person, account: accountOf(company, person), origin };
      };
      if (method === 'POST' && path === '/kvt/json/JsonServlet') return resolveServlet(body, enter);
      const found = rest(method, path);
      if (found) {
        const { name, handler, params } = found;
        // A handler that returns nothing gives an empty object.
        return { name, run: () => handler({ ...enter(), incoming, params }) ?? {} };
      }
      return {
        name: `${method} ${path}`,
        run: () => {
          company.log(`Not answered: ${method} ${path}`);
          return json({ code: 404, message: 'There is no such route' }, 404);
        },
      };
    },
    accept({ path, query }) {
      const key = query.get('S_KEY');
      // The key ties a later connection to the device's session, so a socket without one isn't
      // accepted.
      if (path !== '/' || !key) return undefined;
      return (socket) => serveSocket({ company, arrivals, troubles, key }, socket);
    },
  };
}

/** Redirects to a recording. For a page that was loaded over http, through its own host. */
function redirect(address: string, origin: string): Answer {
  // The slash matters: without it, an origin ending in port 80 would also match an address on port
  // 8080.
  if (!address.startsWith(`${origin}/`)) throw new Refusal(403, 'Only for addresses of this server');
  return { status: 307, headers: { Location: address } };
}
