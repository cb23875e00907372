/*
 * Puts together the servers for finding a caller's location: the network helper, three providers
 * and the maker's pages. Each provider's routes are wrapped so that their answers carry the
 * company's own time, then bound to a base path. The front asks the servers in turn, and each
 * returns undefined for paths that aren't its own.
 */
import { mapValues } from 'es-toolkit';
import type { Company } from '../company/company.ts';
import type { Server } from '../front/front.ts';
import type { Answer, Incoming } from '../front/messages.ts';
import { routesOf } from '../front/routes.ts';
import { helperServer } from './helper.ts';
import { intradoRoutes } from './intrado.ts';
import { lisRoutes } from './lis.ts';
import { redSkyRoutes } from './redsky.ts';

export type Routes = Record<string, (incoming: Incoming, params: Record<string, string>) => Answer>;

const makersPages: Routes = {
  'GET /dravix/networkhelper/:platform/:file': () => ({
    headers: { 'Content-Type': 'application/octet-stream', 'Content-Disposition': 'attachment' },
    body: 'The helper of this company is started on /control.\n',
  }),
  'GET /legal/dynamic-e911': () => ({
    headers: { 'Content-Type': 'text/plain; charset=utf-8' },
    body: 'The network helper tells the app which network it is on, so that an emergency call can tell where you are.',
  }),
};

/** The network helper and the providers. In troubles, the providers are called "redsky", "intrado" and "lis". */
export function locationServers(company: Company): Server[] {
  const { whereabouts: world } = company;
  const dated = (routes: Routes): Routes =>
    mapValues(routes, (serve): Routes[string] => (incoming, params) => {
      const { headers, ...answer } = serve(incoming, params);
      // Read for each answer, so a change of the time takes effect at once. `globalThis` is needed
      // because the constant hides the global `Date` within this block.
      const Date = new globalThis.Date(world.time).toUTCString();
      // Only who gives short references lets pages read the time.
      const hidden = world.quirk !== 'short references' && { 'Access-Control-Expose-Headers': 'none' };
      // These headers come last to win over the handler's own. When the front writes the answer,
      // they also replace the list of readable headers that it has set before, which includes the
      // date.
      return { ...answer, headers: { ...headers, Date, ...hidden } };
    });
  return [
    helperServer(world),
    serverOf('redsky', '/location/redsky', dated(redSkyRoutes(company))),
    serverOf('intrado', '/location/intrado', dated(intradoRoutes(company))),
    serverOf('lis', '/location/lis', dated(lisRoutes(company))),
    serverOf('maker', '', makersPages),
  ];
}

function serverOf(name: string, base: string, rows: Routes): Server {
  const routes = routesOf(rows);
  return {
    name,
    resolve(incoming) {
      const { method, path } = incoming;
      // The rows are written without the base: "/location/lis/x" is looked up as "/x", and
      // troubles and records use the short name too. An empty base leaves the path whole.
      const found = path.startsWith(base) ? routes(method, path.slice(base.length)) : undefined;
      return found && { name: found.name, run: () => found.handler(incoming, found.params) };
    },
  };
}
