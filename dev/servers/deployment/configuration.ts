/*
 * Hands out the configuration of softphone clients to whoever holds a fitting token. A logged-in
 * person first gets links, each with a device token. That token is traded once for access to the
 * configuration, and a configuration token then opens the configuration itself. Both kinds of
 * token live in maps on the company, which the routes share. Tokens in the Authorization header
 * get encrypted answers, while tokens in the path get plain JSON, as do unknown tokens on either
 * way.
 */
import { createCipheriv, createHash, randomBytes, randomUUID } from 'node:crypto';
import { softphoneOf, softphonesOf } from '../company/account.ts';
import type { Company, Configured } from '../company/company.ts';
import { domain } from '../company/people.ts';
import type { Server } from '../front/front.ts';
import { json, Refusal, type Answer, type Incoming } from '../front/messages.ts';
import { routesOf } from '../front/routes.ts';
import { personOf } from '../service/credentials.ts';
import { inTexts } from '../service/operations/operation.ts';
import { configurationAccess } from './redirect.ts';

type Route = (context: { company: Company; incoming: Incoming; params: Record<string, string> }) => Answer;

/** The server for everybody's configuration. Routes with a token in the path are for old clients. */
export function configurationServer(company: Company): Server {
  const routes = routesOf<Route>({
    'GET /jxrapi/v1/getconfigforuser': ({ incoming }) => {
      const bearer = bearerOf(incoming);
      const whose = company.configurationTokens.get(bearer);
      if (!whose) return json({ error: 'configtoken not found' });
      // The api text goes into the key, so it must be exactly what the client uses: the path
      // without "/jxrapi/". The token stays in the map and can be used again.
      return sealed('config', 'v1/getconfigforuser', bearer, configurationOf(company, whose, incoming));
    },
    'GET /jxrapi/v1/getconfigforuser/:token': ({ incoming, params }) => {
      const whose = company.configurationTokens.get(params.token!);
      return json(whose ? configurationOf(company, whose, incoming) : { error: 'configtoken not found' });
    },
    'GET /jxrapi/v1/getTokenAndUrl': ({ incoming }) => {
      const bearer = bearerOf(incoming);
      const access = deviceAccess(company, bearer, incoming);
      return access ? sealed('tokenAndUrl', 'v1/getTokenAndUrl', bearer, access) : json(noToken);
    },
    'GET /jxrapi/v1/getTokenAndUrl/:token': ({ incoming, params }) =>
      json(deviceAccess(company, params.token!, incoming) ?? noToken),
    'GET /jxrapi/v1/getLink/:login/:contact': linksForDevices,
  });
  return {
    name: 'configuration',
    // Only finds the route. The handler, with its effects on tokens, waits until run is called.
    resolve(incoming) {
      const found = routes(incoming.method, incoming.path);
      if (!found) return undefined;
      return { name: found.name, run: () => found.handler({ company, incoming, params: found.params }) };
    },
  };
}

const noToken = { error: 'token not found' };

/**
 * Takes "abc" from "Bearer abc". Another scheme, or a token with a space in it, does not match.
 */
const bearerOf = ({ headers }: Incoming) => /^Bearer (\S+)$/.exec(headers.authorization ?? '')?.[1] ?? '';

/**
 * Trades a device token for access to the configuration, or gives undefined if the token is
 * unknown, used or too old.
 */
function deviceAccess(company: Company, token: string, incoming: Incoming) {
  const found = company.deviceTokens.get(token);
  // Deleted before the check of its age, so that any attempt uses the token up, even a late one.
  company.deviceTokens.delete(token);
  if (!found || found.ends < Date.now()) return undefined;
  return configurationAccess(company, found, incoming);
}

/** The links for further devices: one for each softphone, or one without a number. */
function linksForDevices({ company, incoming, params }: Parameters<Route>[0]): Answer {
  const person = personOf(company, incoming);
  // The contact must be the person's own id, while the login may also be given as their address.
  if (params.contact !== person.id || ![person.login, person.address].includes(params.login!)) {
    throw new Refusal(403, 'These are links of somebody else');
  }
  const { deviceTokens, linkLife, selfDeployment } = company;
  // Under "varied", only this one login gets an empty list, so both cases can be tried at the same
  // time.
  if (selfDeployment === 'nobody' || (selfDeployment === 'varied' && person.login === 'lena'))
    return json([]);
  const numbers = softphonesOf(company, person).map(({ number }) => number);
  // Somebody without softphones still gets one link, whose number is undefined.
  const links = (numbers.length ? numbers : [undefined]).map((number) => {
    const token = randomUUID();
    // The life is in seconds but the end in milliseconds: 300 becomes 300,000 from now.
    deviceTokens.set(token, { person, number, ends: Date.now() + linkLife * 1000 });
    const link = `dravix://edd?deployu=${incoming.headers.host}&token=${token}`;
    const { firstName: firstname, lastName: lastname } = person;
    return { dn: number, expires: linkLife, link, firstname, lastname };
  });
  return json(inTexts(links));
}

/**
 * Builds the settings tree for one person and line. Without a softphone, the pbx part is empty and
 * the quorrel part has only the extension.
 */
function configurationOf(
  company: Company,
  { person, number }: Configured,
  { origin, headers }: Incoming,
): object {
  // Cloud users log in elsewhere, so their password is left blank below.
  const isCloud = person.provider === 'Ferrun';
  const line = softphoneOf(company, person, number);
  const sip = line && {
    sip_user_name: Number(line.number),
    sip_password: line.zrgSipPassword,
    sip_proxy_ip: domain,
  };
  return {
    general: {
      config_version: company.configurationVersion,
      log_level: 'debug',
      use_softphone: line ? 1 : 0,
      use_quorrel: false,
      time_format: '24h',
      is_acd: Boolean(company.callCentre),
      conference_access_code: null,
    },
    accounts: {
      'name of account': {
        zam: {
          server_ip: capitalised(origin.startsWith('https:') ? domain : headers.host!),
          user_name: capitalised(person.login),
          password: isCloud ? '' : person.password,
          auth_provider: person.provider,
          email: capitalised(person.address),
        },
        pbx: { ...sip },
        quorrel: sip ? prefixed(sip) : { quorrel_sip_user_name: person.extension },
        voicemail: {},
      },
    },
  };
}

/** Administrators capitalise names, other than users. */
const capitalised = (name: string) => name[0]!.toUpperCase() + name.slice(1);

/**
 * Turns sip_password into quorrel_sip_password, so that both accounts carry the same values.
 */
function prefixed(account: object): object {
  return Object.fromEntries(Object.entries(account).map(([name, value]) => [`quorrel_${name}`, value]));
}

/** Encrypts an answer so that only the token's owner can read it, and only at this minute. */
function sealed(field: string, api: string, bearer: string, value: object): Answer {
  // Sent in clear beside the content, because the client needs it to make the same key.
  const nonce = randomBytes(12).toString('hex');
  const date = new Date().toUTCString();
  const content = seal(JSON.stringify(value), { api, date, bearer, nonce });
  const answer = json({ [field]: content, nonce });
  // The date header must be exactly the one from which the key was made, as the client reads it there.
  return { ...answer, headers: { ...answer.headers, Date: date } };
}

interface SealParts {
  api: string;
  date: string;
  bearer: string;
  nonce: string;
}

/**
 * Gives the IV followed by the AES-256-CBC text, all in base64. The reader cuts the IV off the
 * front, so that order must stay. Passing a fixed IV makes the result repeatable.
 */
export function seal(
  text: string,
  { api, date, bearer, nonce }: SealParts,
  iv: Buffer = randomBytes(16),
): string {
  // Sets the seconds to zero: 08:30:17 and 08:30:59 both become 08:30:00.
  const minute = date.replace(/\d\d GMT$/, '00 GMT');
  // The parts are joined without separators, so their order must match the client's. SHA-256 gives
  // the 32 bytes that this cipher needs.
  const key = createHash('sha256')
    .update(api + minute + bearer + nonce)
    .digest();
  const cipher = createCipheriv('aes-256-cbc', key, iv);
  return Buffer.concat([iv, cipher.update(text), cipher.final()]).toString('base64');
}
