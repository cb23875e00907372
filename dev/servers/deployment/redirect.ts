/*
 * Plays the handshake by which a client gets from a deployment's code to its configuration. The
 * client fetches a nonce, exchanges the right answer to it for a token, and spends that token on
 * one lookup by code and PIN. Nonces and tokens live in the closure of each server, while the
 * count of wrong PINs and the configuration tokens belong to the company and are shared by both
 * servers.
 */
import { createHash, randomBytes, randomUUID } from 'node:crypto';
import { buildSettings } from '../../../www/start/settings.ts';
import type { Company, Configured, Deployment } from '../company/company.ts';
import { domain } from '../company/people.ts';
import type { Server } from '../front/front.ts';
import { json, Refusal, type Answer, type Incoming } from '../front/messages.ts';
import { routesOf } from '../front/routes.ts';

/** How long a token of the handshake is valid, in ms. */
const tokenLife = 60_000;
const maxWrongPins = 3;

/** The two servers of the deployment service. Neither accepts the other's nonces and tokens. */
export function redirectServers(company: Company): Server[] {
  const [, second = ''] = buildSettings.redirectServers;
  // This address must not name a special port: `URL.host` would keep it, while the host it is
  // compared with has lost its port.
  const secondHost = new URL(second).host;
  return [
    redirectServer(company, 'redirect1', (host) => host !== secondHost),
    redirectServer(company, 'redirect2', (host) => host === secondHost),
  ];
}

function redirectServer(company: Company, name: string, isMine: (host: string) => boolean): Server {
  const nonces = new Set<string>();
  const tokens = new Map<string, number>();

  const routes = routesOf<(incoming: Incoming, params: Record<string, string>) => Answer>({
    'GET /api/v1/nonce': ({ query }) => {
      if (query.get('eptype') !== '2') throw new Refusal(400, 'Unknown kind of client');
      const nonce = randomBytes(16).toString('hex');
      nonces.add(nonce);
      return json({ nonce });
    },
    'GET /api/v1/token': ({ query }) => {
      const nonce = query.get('nonce') ?? '';
      // The nonce is deleted before the answer is compared, so a wrong answer uses it up too and
      // the client has to fetch another.
      if (!nonces.delete(nonce) || query.get('secret') !== nonceAnswer(nonce, buildSettings.nonceConstant)) {
        throw new Refusal(401, 'Wrong answer to the nonce');
      }
      const token = randomUUID();
      tokens.set(token, Date.now() + tokenLife);
      return json({ token });
    },
    'GET /api/v1/getconfigtokenandurl/:code': (incoming, params) => {
      const token = incoming.query.get('token') ?? '';
      const ends = tokens.get(token);
      // Spent before the checks: after an unknown code or a wrong PIN, the client has to start
      // again with a new nonce.
      tokens.delete(token);
      if (!ends) return json({ error: 'INVALID TOKEN' });
      if (ends < Date.now()) return json({ error: 'TOKEN EXPIRED' });
      const deployment = company.deployments.get(params.code!);
      const error = deployment ? pinError(deployment, incoming.query.get('pin')) : 'Authtoken not found';
      if (!deployment || error) return json({ error });
      return json(configurationAccess(company, deployment, incoming));
    },
  });

  return {
    name,
    resolve(incoming) {
      const found = isMine(incoming.host) && routes(incoming.method, incoming.path);
      return found ? { name: found.name, run: () => found.handler(incoming, found.params) } : undefined;
    },
  };
}

/** The answer to a nonce: the first 32 bits of the hash of both values, modulo 10,000, in decimal digits. */
function nonceAnswer(nonce: string, constant: string): string {
  const hash = createHash('sha256')
    .update(nonce + constant)
    .digest();
  // No zeros are put in front: a remainder of 42 gives "42".
  return String(hash.readUInt32BE() % 10_000);
}

function pinError(deployment: Deployment, pin: string | null): string | undefined {
  if (!deployment.pin) return undefined;
  // Comes before the comparison, so that after three misses even the right PIN is refused. With 2
  // misses so far, another one raises the count to 3 and gives "Close PIN" at once. A missing PIN
  // doesn't count as a miss, and a right one leaves the count as it is.
  if (deployment.wrongPins >= maxWrongPins) return 'Close PIN';
  if (!pin) return 'Need PIN';
  if (pin === deployment.pin) return undefined;
  return ++deployment.wrongPins >= maxWrongPins ? 'Close PIN' : 'Wrong PIN';
}

/** Makes a token for the person's configuration, and gives it with the server's address. */
export function configurationAccess(company: Company, { person, number }: Configured, { origin }: Incoming) {
  const configtoken = randomUUID();
  company.configurationTokens.set(configtoken, { person, number });
  return { configtoken, url: origin.startsWith('https:') ? `https://config.${domain}` : origin };
}
