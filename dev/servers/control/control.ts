/*
 * Serves the developer's control page: its files, the company's state as JSON, and a way to run
 * the actions. `resolve` takes requests under `/control`, finds the route and returns a `run` that
 * calls its handler. The page polls `/control/state` with the number of the last arrival it has,
 * and gets the newer arrivals beside the current state of the rest. Changes come as POST requests
 * whose path names the action and whose JSON body holds its options. The functions at the end turn
 * company objects into the plain rows that the page draws.
 */
import { readFile } from 'node:fs/promises';
import { dayCode } from '../../../www/app/views/settings/day-code.ts';
import { buildSettings } from '../../../www/start/settings.ts';
import { pick } from 'es-toolkit';
import { softphoneOf } from '../company/account.ts';
import { holderOf } from '../company/claims.ts';
import { nameOf, otherParties, type Party } from '../company/calls/index.ts';
import { callServers, type Company } from '../company/company.ts';
import type { Person } from '../company/people.ts';
import { portrait } from '../company/portrait.ts';
import { statusesOf, statusOf } from '../company/presence.ts';
import type { Arrival, Arrivals } from '../front/arrivals.ts';
import type { Server } from '../front/front.ts';
import { json, parse, Refusal, type Answer, type Incoming } from '../front/messages.ts';
import { routesOf } from '../front/routes.ts';
import type { Troubles } from '../front/trouble.ts';
import type { Actions } from './actions.ts';
import { notices } from './notices.ts';
import { voiceMailTypes } from '../company/mailbox.ts';
import { locationReport } from './location-actions.ts';

interface Parts {
  company: Company;
  arrivals: Arrivals;
  troubles: Troubles;
  actions: Actions;
}

/**
 * `params` holds the parts of the path that have a colon in the route, such as `id` in
 * `/control/picture/:id`.
 */
type Route = (incoming: Incoming, params: Record<string, string>) => Answer | Promise<Answer>;

/**
 * The page's modules, by file name without `.js`. Each becomes a route of its own, so a new module
 * that the page imports must be added here, or its request ends in a 404.
 */
const scripts = [
  'shortcuts',
  'statuses',
  'control',
  'dom',
  'calls',
  'softphones',
  'chat',
  'channels',
  'meets',
  'people',
  'messages',
  'settings',
  'showcase',
  'reach',
  'location',
  'conversations',
  'trouble',
  'arrivals',
];

/**
 * Everything is forbidden except scripts, styles, pictures and requests of the page's own origin.
 * As `trusted-types` names no policy, browsers that enforce it refuse plain strings for
 * `innerHTML` and the like, so the page's scripts have to build their elements one by one.
 */
const policy =
  "default-src 'none'; script-src 'self'; style-src 'self'; img-src 'self'; connect-src 'self'; " +
  "base-uri 'none'; form-action 'none'; frame-ancestors 'none'; require-trusted-types-for 'script'; trusted-types";

/** The page on which a developer sees the company and can change it. Only for this machine. */
export function controlServer({ company, arrivals, troubles, actions }: Parts): Server {
  const routes = routesOf<Route>({
    'GET /control': async () => {
      const answer = await file('control.html', 'text/html');
      // Adds the policy to the headers that `file` has set, so the content type and `no-cache`
      // remain.
      return { ...answer, headers: { ...answer.headers, 'Content-Security-Policy': policy } };
    },
    'GET /control/look.css': () => file('../front/look.css', 'text/css'),
    'GET /control/control.css': () => file('control.css', 'text/css'),
    ...Object.fromEntries(
      scripts.map((name) => [`GET /control/${name}.js`, () => file(`${name}.js`, 'text/javascript')]),
    ),

    'GET /control/notices': () => json(notices),
    'GET /control/state': ({ query }) =>
      json({
        account: readyAccount(company),
        people: company.people.size,
        callServers,
        voiceMailTypes,
        voiceMailType: company.voiceMailType,
        callServer: company.callServer,
        version: company.version,
        clientVersion: company.clientVersion,
        configurationVersion: company.configurationVersion,
        sessions: [...company.sessions].map(({ person, client, since, link, waiting, watching }) => ({
          person: person.login,
          name: `${person.firstName} ${person.lastName}`,
          client,
          since,
          isConnected: Boolean(link),
          waiting: waiting.length,
          watching: watching.size,
        })),
        pushes: pushesShown(company),
        calls: [...company.calls.values()].map(({ parties }) =>
          parties.map((party) => partyShown(company, party)),
        ),
        dayCode: dayCode(new Date(), buildSettings),
        feedback: company.cloud.assist.feedback,
        reports: company.reports.map(({ from, fields, files }) => ({
          from,
          brief: fields.error_briefdescription,
          files: files.map(({ name }) => name),
        })),
        lines: linesShown(company),
        devices: [...company.devices],
        sip: pick(company, ['firstReport', 'reportGap', 'sipNumbers', 'longestRegistration']),
        location: locationReport(company, arrivals),
        troubles: troubles.list(),
        mails: company.mails.slice(-5),
        arrivals: arrivals.all.filter(({ number }) => number > Number(query.get('after'))).map(shown),
      }),
    'GET /control/people': ({ query }) => json(search(company, query.get('find') ?? '')),
    'GET /control/report/:report/:file': (_, params) => {
      // A report and its file are named by their positions in the lists, counted from 0. A
      // position that doesn't exist, or isn't a number, finds nothing and gives the 404.
      const found = company.reports[Number(params.report)]?.files[Number(params.file)];
      if (!found) throw new Refusal(404, 'There is no such file');
      return { headers: { 'Content-Type': 'application/octet-stream' }, body: found.bytes };
    },
    'GET /control/picture/:id': (_, { id }) => {
      const picture = company.people.get(id!)?.picture;
      // Compares with `undefined` because a picture can be a number, and 0 would count as missing
      // in a plain truth test. A number is drawn as a portrait, while anything else is sent as the
      // picture itself.
      if (picture === undefined) throw new Refusal(404, 'There is no picture');
      const body = typeof picture === 'number' ? portrait(picture) : picture;
      return { headers: { 'Content-Type': 'image/jpeg' }, body };
    },
    'POST /control/:action': ({ headers, origin, body }, { action }) => {
      // Pages of other origins in the developer's browser can reach this port too.
      const isOwnPage = !headers.origin || headers.origin === origin;
      // A page of another origin can't send this content type without the browser asking the
      // server first, which it can do with plain form types. The comparison is exact, so a type
      // with a charset added is refused too.
      if (!isOwnPage || headers['content-type'] !== 'application/json')
        throw new Refusal(403, 'Not from here');
      // Looks at own properties alone, so that inherited names such as `toString` or `constructor`
      // don't count as actions.
      if (!Object.hasOwn(actions, action!)) throw new Refusal(404, `There is no action ${action}`);
      const act = actions[action as keyof Actions] as (options: object) => unknown;
      const result = act(parse(body));
      // Passes on lists, such as the one from `shortcuts`, and answers `{}` for any other result.
      // The result isn't awaited, so a promise would also become `{}`.
      return json(Array.isArray(result) ? result : {});
    },
  });

  return {
    name: 'control',
    isPrivate: true,
    resolve(incoming) {
      const { method, path, host } = incoming;
      // `undefined` means that the path doesn't belong to this server. The slash in the second
      // test keeps out paths such as `/controls`.
      if (path !== '/control' && !path.startsWith('/control/')) return undefined;
      // Only these names, as others may have given this machine a name of their own.
      if (!['127.0.0.1', 'localhost'].includes(host)) throw new Refusal(403, 'Only for this machine');
      const found = routes(method, path);
      if (!found) throw new Refusal(404, 'There is no such page');
      // The handler doesn't run here, but when the caller calls `run`. The name is that of the
      // route, not of the path.
      return { name: found.name, run: () => found.handler(incoming, found.params) };
    },
  };
}

/**
 * Finds the file relative to this module and reads it anew for each request. With `no-cache`, an
 * edited file shows after a reload, without a restart.
 */
async function file(name: string, type: string): Promise<Answer> {
  return {
    headers: { 'Content-Type': `${type}; charset=utf-8`, 'Cache-Control': 'no-cache' },
    body: await readFile(new URL(name, import.meta.url)),
  };
}

/** The account for the app's login page: Bob's at `bob.localhost`, at other hosts the first person's. */
export function readyAccount(company: Company, host = ''): { user: string; password: string } {
  const [first] = company.people.values();
  // `bob.localhost` becomes `bob` and is looked up among the names. Plain `localhost` has no dot
  // before it and stays whole, so it falls back to the first person unless somebody has that name.
  const ready = company.names.get(host.replace(/\.localhost$/, '')) ?? first;
  return { user: ready?.login ?? '', password: ready?.password ?? '' };
}

/** All push registrations of the server and the cloud, so that duplicates can be seen. */
function pushesShown({ pushRegistrations, cloud }: Company): string[] {
  // Each registration gives a row of its own, followed by the person's cloud subscriptions that
  // don't use a web socket. Somebody with two registrations therefore has the cloud rows twice,
  // each time compared with the other token.
  return [...pushRegistrations.values()].flatMap(({ person, serviceType, filter, token }) => [
    `${person.login}, ${serviceType}: ${filter.join(' ')}`,
    ...cloud.publisher
      .subscriptionsOf(person.guid)
      .filter(({ transport }) => transport !== 'websocket')
      .map(
        ({ subjectFilter, deviceId }) =>
          `${deviceId === token ? 'Cloud' : 'Cloud, another token'}: ${subjectFilter}`,
      ),
  ]);
}

function partyShown(company: Company, party: Party): object {
  const name = (who: Party) => nameOf(company, who) ?? who.number;
  // Prefers the leg on a phone that isn't a softphone, then takes the first leg. The page's
  // buttons send this `session` back to choose the leg. A party without legs has neither session
  // nor state, and JSON leaves both out.
  const { session, state } = party.legs.find(({ phone }) => !phone.softphone) ?? party.legs[0] ?? {};
  return {
    session,
    state,
    name: name(party),
    others: otherParties(party).map(name).join(', '),
    digits: party.digits,
  };
}

function linesShown(company: Company): object[] {
  return [...company.accounts].flatMap(([id, { isLineGone, callThrough }]) => {
    const person = company.people.get(id);
    const line = person && softphoneOf(company, person);
    // An empty list drops the account from the result. A line is shown if its person has
    // registered phones or a call through is pending, provided that the person and the line still
    // exist.
    if (!person || !line || !(company.phones.has(person) || callThrough)) return [];
    return {
      person: person.login,
      name: `${person.firstName} ${person.lastName}`,
      registered: company.phones.get(person)?.size ?? 0,
      claim: holderOf(company, person, line.id),
      gone: isLineGone,
      awaitsDialIn: Boolean(callThrough),
    };
  });
}

const maxFound = 60;

function search(company: Company, text: string): object[] {
  // Each word must occur somewhere in the person's texts, in any order and also inside a word:
  // "sal ann" finds Ann in Sales. A blank search has no words, so everybody matches and the first
  // 60 are shown.
  const words = text.toLowerCase().split(/\s+/).filter(Boolean);
  const found: Person[] = [];
  for (const person of company.people.values()) {
    const { firstName, lastName, extension, department, title } = person;
    const all = `${firstName} ${lastName} ${extension} ${department} ${title}`.toLowerCase();
    if (words.every((word) => all.includes(word))) found.push(person);
    // Ends the scan early, so the status and the deployment below are worked out for 60 people at
    // most.
    if (found.length === maxFound) break;
  }
  return found.map((person) => ({
    id: person.id,
    login: person.login,
    firstName: person.firstName,
    lastName: person.lastName,
    title: person.title,
    extension: person.extension,
    provider: person.provider,
    hasPicture: person.picture !== undefined,
    now: person.now,
    status: statusOf(company, person).name,
    statuses: statusesOf(company, person).map(({ id, name }) => ({ id, name })),
    code: deploymentOf(company, person),
  }));
}

function deploymentOf(company: Company, person: Person): string | undefined {
  // The map goes from code to entry, so a person's code is found by going through the entries.
  // Without one, the defaults leave `code` undefined and `pin` empty, and the result is
  // `undefined`.
  const [code, { pin = '' } = {}] =
    [...company.deployments].find(([, entry]) => entry.person === person) ?? [];
  return pin ? `${code}, PIN ${pin}` : code;
}

/** An arrival as the page shows it: without passwords and tokens. */
function shown({ headers, body, ...arrival }: Arrival): object {
  // Masks `auth_info` if it is there, and takes `authorization` out so that just its scheme is put
  // back, as in `Basic …`.
  const { authorization, ...others } = { ...headers, ...(headers?.auth_info && { auth_info: '…' }) };
  // In the body, the values of secret fields are masked but their names stay: `"pin":"1234"`
  // becomes `"pin":"…"`, and `password=abc&x=1` becomes `password=…&x=1`. The quotes remain, so
  // the page can still parse JSON that isn't cut.
  return {
    ...arrival,
    headers: authorization ? { authorization: `${authorization.split(' ')[0]} …`, ...others } : others,
    body: body
      .replace(/("(?:\w*passw(?:or)?d|pin|authToken|sessionHandle|secret|val)":")(?:[^"\\]|\\.)*/gi, '$1…')
      .replace(/((?:^|&)(?:password|code|code_verifier|refresh_token|id_token_hint)=)[^&]*/g, '$1…')
      .replace(/(<CompanyID>)[^<]*/, '$1…')
      .slice(0, 4000),
  };
}
