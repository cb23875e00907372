import { createHash } from 'node:crypto';
import type { Platform } from './cloud.ts';
import { findPeople, grantFor } from './people.ts';
import type { Grant, Role, TokenPair } from './tokens.ts';
import { badRequest, created, jsonOf, Refusal, type Call, type Routes } from './wire.ts';

const roles: Role[] = ['GLOBAL_ADMIN', 'PARTNER_ADMIN', 'ACCOUNT_ADMIN', 'USER', 'GUEST'];

const refused = (message: string) => new Refusal(401, 'InvalidCredentials', message);
const forbidden = (message: string) => new Refusal(403, 'Forbidden', message);

/** Signs people in, and checks their tokens. */
export function authenticationRoutes(platform: Platform): Routes {
  const { tokens, people } = platform;

  function signIn(username: string, password: string, accountId: string): Grant {
    const named = findPeople(people, username).filter(
      (person) => !accountId || person.accountId === accountId,
    );
    if (named.length > 1)
      throw new Refusal(409, 'AmbiguousUser', 'The user name exists in more than one account');
    const [person] = named;
    if (!person?.password || person.password !== password) throw refused('User name or password is wrong');
    return active(grantFor(person));
  }

  function active(grant: Grant): Grant {
    const isLocked = people.some((person) => person.userId === grant.userId && person.isLocked);
    if (isLocked) throw forbidden('The user is not active');
    return grant;
  }

  const grants: Record<string, (fields: Fields) => Grant> = {
    password: ({ username = '', password = '', account_id: accountId = '' }) =>
      signIn(username, password, accountId),
    refresh_token(fields) {
      const grant = tokens.takeRefresh(fields.refresh_token ?? fields.token ?? '');
      if (!grant) throw refused('The refresh token is unknown or was used before');
      return active(grant);
    },
    authorization_code(fields) {
      const code = tokens.takeCode(fields.code ?? '');
      const isSame = (given: string | undefined, kept: string | undefined) =>
        !given || !kept || given === kept;
      const verifier = createHash('sha256')
        .update(fields.code_verifier ?? '')
        .digest('base64url');
      if (
        !code ||
        code.clientId !== fields.client_id ||
        !isSame(fields.redirect_uri, code.redirectUri) ||
        (code.challenge && code.challenge !== verifier)
      ) {
        throw refused('The code is unknown, expired, or was made for somebody else');
      }
      return active(code.grant);
    },
    client_credentials() {
      throw refused('No such client is registered');
    },
  };

  return {
    'POST /token'(call) {
      const fields = fieldsOf(call);
      const grant = grants[fields.grant_type ?? ''];
      if (!grant) throw badRequest('grant_type is none that the service knows');
      if (fields.scope === 'null') throw badRequest('scope is none that the service knows');
      const { refresh_token: next, ...pair } = tokens.issue(grant(fields), fields.scope);
      const keepsOld = tokens.keepsRefresh && fields.grant_type === 'refresh_token';
      return created(keepsOld ? pair : { ...pair, refresh_token: next });
    },
    'GET /token': ({ caller: { userId, accountId, role } }) => ({
      principalId: userId,
      uniqueUserId: people.find((person) => person.userId === userId)?.uniqueUserId ?? userId,
      accountId,
      role,
      languageCode: 'en-US',
    }),
    'POST /authorize'(call) {
      const fields = fieldsOf(call);
      if (!fields.client_id || fields.response_type !== 'code')
        throw badRequest('client_id or response_type');
      if (fields.code_challenge && fields.code_challenge_method !== 'S256')
        throw badRequest('code_challenge_method');
      const hint = fields.id_token_hint;
      const grant = hint
        ? tokens.grantOfRefresh(hint)
        : signIn(fields.username ?? '', fields.password ?? '', fields.account_id ?? '');
      if (!grant) throw refused('The token of the hint does not hold');
      return {
        code: tokens.issueCode({
          grant: active(grant),
          clientId: fields.target_client_id ?? fields.client_id,
          redirectUri: fields.redirect_uri,
          challenge: fields.code_challenge,
        }),
      };
    },
    'POST /guest/token'(call): unknown {
      const { accountId = '', principalId = crypto.randomUUID(), name } = fieldsOf(call);
      if (!platform.guestAccounts.has(accountId)) throw forbidden('The account takes no guests');
      if (findPeople(people, principalId).length) throw forbidden('The principal id is that of a user');
      return created(tokens.issue({ userId: principalId, accountId, role: 'GUEST', name }));
    },
    'POST /assume-role/token'(call) {
      const { accountId = call.caller.accountId, role = call.caller.role } = jsonOf(call);
      const isAbove = roles.indexOf(role) < roles.indexOf(call.caller.role);
      const isElsewhere = accountId !== call.caller.accountId && call.caller.role !== 'GLOBAL_ADMIN';
      if (isAbove || isElsewhere) throw forbidden('The role or the account is above the caller');
      return created(tokens.issue({ ...call.caller, accountId, role }) satisfies TokenPair);
    },
    'POST /policy-test'(call) {
      const { resources } = jsonOf(call);
      if (!Array.isArray(resources)) throw badRequest('resources');
      const effectOf = ({ resource = '', action = '' }) =>
        platform.policies.some((policy) => policy.action === action && policy.resource.test(resource))
          ? 'ExplicitAllow'
          : 'ImplicitDeny';
      return { results: resources.map((entry) => ({ ...entry, effect: effectOf(entry) })) };
    },
  };
}

type Fields = Partial<Record<string, string>>;

/** The fields of a request, which may be a form or a JSON record. */
const fieldsOf = (call: Call): Fields =>
  call.headers['content-type']?.startsWith('application/json')
    ? jsonOf(call)
    : Object.fromEntries(new URLSearchParams(call.body.toString()));
