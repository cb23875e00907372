import { createHash } from 'node:crypto';
import type { Company } from '../company/company.ts';
import { findGrant, lifetime, makeGrant, type Grant } from '../company/grants.ts';
import type { Server } from '../front/front.ts';
import { json, type Answer, type Incoming } from '../front/messages.ts';
import { routesOf } from '../front/routes.ts';
import { signInRoutes } from './sign-in.ts';

export type CloudRoute = (company: Company, incoming: Incoming) => Answer | Promise<Answer>;

const rows: Record<string, CloudRoute> = {
  ...signInRoutes,
  // No service lies elsewhere than its name says.
  'GET /2018-07-01/services': () => json({ _embedded: { items: [] } }),
  'POST /2017-09-01/token': (company, incoming) => {
    const form = new URLSearchParams(incoming.body);
    const exchange = exchanges[form.get('grant_type') ?? ''];
    const grant = exchange?.(company, form);
    return grant ? json(tokensOf(grant), 201) : refused;
  },
  'GET /2017-09-01/token': (company, { headers }) => {
    const grant = findGrant(company, /^(?:Bearer )?(\S+)$/.exec(headers.authorization ?? '')?.[1]);
    if (!grant) return refused;
    const { guid } = grant.person;
    return json({ principalId: guid, uniqueUserId: guid, accountId: 'a1' });
  },
};

const refused = json({ name: 'InvalidToken', message: 'The token or code is unknown, used or too old' }, 401);

/** What a client may give for a pair of tokens. Everything is good for one use. */
const exchanges: Record<string, (company: Company, form: URLSearchParams) => Grant | undefined> = {
  authorization_code(company, form) {
    const code = form.get('code') ?? '';
    const signIn = company.signIns.get(code);
    company.signIns.delete(code);
    const challenge = createHash('sha256')
      .update(form.get('code_verifier') ?? '')
      .digest('base64url');
    const isGood =
      signIn &&
      signIn.ends > Date.now() &&
      signIn.clientId === form.get('client_id') &&
      signIn.challenge === challenge;
    return isGood ? makeGrant(company, signIn.person) : undefined;
  },
  refresh_token(company, form) {
    const token = form.get('refresh_token');
    const grant = company.grants.find(({ refresh, isSpent }) => refresh === token && !isSpent);
    if (!grant) return undefined;
    grant.isSpent = true;
    return makeGrant(company, grant.person);
  },
};

const tokensOf = ({ access, refresh }: Grant) => ({
  access_token: access,
  refresh_token: refresh,
  expires_in: lifetime,
  token_type: 'Bearer',
});

/** The cloud platform: its sign-in page, and what hands out its tokens. */
export function cloudServer(company: Company): Server {
  const routes = routesOf(rows);
  return {
    name: 'cloud',
    resolve(incoming) {
      const found = routes(incoming.method, incoming.path);
      return found ? { name: found.name, run: () => found.handler(company, incoming) } : undefined;
    },
  };
}
