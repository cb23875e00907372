import { readFileSync } from 'node:fs';
import { accountId } from '../company/cloud.ts';
import { findPerson, type Company } from '../company/company.ts';
import type { Person } from '../company/people.ts';
import { changePassword, mailReset } from '../company/passwords.ts';
import { json, parse, Refusal, type Answer, type Incoming } from '../front/messages.ts';
import { recordingFile, webMailbox } from './recordings.ts';

interface OpenContext {
  company: Company;
  incoming: Incoming;
  params: Record<string, string>;
}

const users = '/kvt/unauth/api/v1/users';

/** The routes for people who aren't logged in. */
export const openRoutes: Record<string, (context: OpenContext) => Answer> = {
  'GET /version.json': ({ company }) => json({ version: company.clientVersion || builtVersion() }),
  // The download server for testers.
  'GET /staging/buildinfo.json': ({ company }) => json({ version: company.clientVersion }),
  'POST /kvt/v1/wzauthstatus': waysToSignIn,
  'POST /kvt/ws/service/password': forgottenByLogin,
  // The answer is the same for unknown addresses, so that nobody can find out which ones exist.
  [`POST ${users}/:name/password/token`]: ({ company, incoming, params }) => {
    const person = findPerson(company, params.name!);
    if (person) mailReset(company, person, incoming.origin);
    return { status: 202 };
  },
  [`GET ${users}/:name/password/rules`]: (context) => {
    ownerOfToken(context, context.incoming.query.get('token'));
    return json(context.company.passwordRules);
  },
  [`POST ${users}/:name/password`]: setPassword,
  'GET /kvt/fs/voicemail/message.mp3': ({ company, incoming }) =>
    recordingFile(company, incoming.query.get('id') ?? ''),
  'GET /kvt/fs/voicemail/:secret/fax.pdf': ({ company, params }) => recordingFile(company, params.secret!),
  'GET /kvt/fs/voicemail/web': () => webMailbox,
};

/** The version of the built page. */
function builtVersion(): string {
  return JSON.parse(readFileSync('dist/www/version.json', 'utf8')).version;
}

/** Tells a client whether the cloud platform or this server checks the user's password. */
function waysToSignIn({ company, incoming }: OpenContext): Answer {
  const typed = new URLSearchParams(incoming.body).get('username') ?? '';
  const person = findPerson(company, typed);
  if (person?.provider === 'Ferrun') {
    const { address: email, login: username } = person;
    return json({ status: 'true', error_code: 1, email, username, loginid: email, accountId });
  }
  const isOtherName = person && person.login !== typed.toLowerCase();
  return json(
    isOtherName
      ? { status: false, error_code: 4, username: person.login }
      : { status: false, error_code: 0, auth_provider: 'ZAM' },
  );
}

function forgottenByLogin({ company, incoming }: OpenContext): Answer {
  const [, login = ''] = /<(?:\w+:)?login>([^<]*)</.exec(incoming.body) ?? [];
  const person = findPerson(company, login.trim());
  const headers = { 'Content-Type': 'text/xml; charset=utf-8' };
  if (!person) {
    const fault = '<e:Fault><faultstring>Unknown login</faultstring></e:Fault>';
    return { status: 500, headers, body: envelope(fault) };
  }
  mailReset(company, person, incoming.origin);
  return { headers, body: envelope('<ResetPasswordResponse/>') };
}

const envelope = (content: string) =>
  `<e:Envelope xmlns:e="http://schemas.xmlsoap.org/soap/envelope/"><e:Body>${content}</e:Body></e:Envelope>`;

/** Sets a new password. Needs a token from an e-mail, or the old password. */
function setPassword(context: OpenContext): Answer {
  const { company, incoming, params } = context;
  const { newPassword, authToken, oldPassword } = parse(incoming.body);
  const person = authToken ? ownerOfToken(context, String(authToken)) : findPerson(company, params.name!);
  if (!person || (!authToken && person.password !== oldPassword)) throw new Refusal(401, 'Wrong password');
  const forbidden = changePassword(company, person, String(newPassword));
  if (forbidden) return json({ apperror: { code: forbidden, message: { parameters: { parameter: [] } } } });
  company.resets.delete(String(authToken));
  return json({});
}

function ownerOfToken({ company, params }: OpenContext, token: string | null): Person {
  const person = company.resets.get(token ?? '');
  if (!person || person !== findPerson(company, params.name!)) throw new Refusal(401, 'The token is unknown');
  return person;
}
