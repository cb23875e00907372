import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { CommsFailError } from '../../server/errors.ts';
import { urlAt } from '../../server/http/server.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import type { Destination } from '../../server/user/numbers/destination-record.ts';
import { USER } from '../../server/user/index.ts';
import { configXhr } from '../config/xhr.ts';
import { isHost } from '../links.ts';

/** The configuration server's offer for one of the user's softphone numbers. */
export interface Deployment {
  /** None for a user without a softphone. */
  dn?: string | undefined;
  /** Its token alone fetches the user's passwords: it never stands in a log. */
  link: string;
  /** In seconds. */
  expires: number;
  /** From when on it is no longer used, in ms since 1970. */
  expiresTime: number;
  label: string;
  firstname?: string | undefined;
  lastname?: string | undefined;
}

/** A link counts as expired this many seconds early, as a deployment takes time. */
export const MARGIN_S = 60;

/** No list of links has come. */
export class LinksFailure extends CommsFailError {
  readonly isNetwork: boolean;
  readonly isMissingParams: boolean;
  /** 0 when no answer came. */
  readonly xhrStatus: number;

  constructor({ isMissingParams = false, xhrStatus = 0 }) {
    super(isMissingParams ? undefined : { status: xhrStatus, statusText: '', body: '' });
    this.isNetwork = !isMissingParams && !xhrStatus;
    this.isMissingParams = isMissingParams;
    this.xhrStatus = xhrStatus;
  }
}

/** Asks for a new link for each of the user's numbers. That ends the links which were given before. */
export async function getSelfDeployToken(
  host = SETTINGS.zamServer(),
  login = SETTINGS.zamUsername(true),
  password = SETTINGS.zamPassword(),
  contactID: string | undefined = USER.account.contactID,
  destinations: readonly Destination[] = USER.getDestinationList() ?? [],
  signal?: AbortSignal,
): Promise<Deployment[]> {
  const username = login.toLowerCase();
  const steps = [username, String(contactID ?? '')];
  if (!host || !isHost(host) || !steps.every(isPathStep)) {
    LOG.e('deployu', 'getSelfDeployToken() selfDeployment unavailable - UserID or login is unknown');
    throw new LinksFailure({ isMissingParams: true });
  }
  const url = urlAt(host, `/jxrapi/v1/getLink/${steps.map(encodeURIComponent).join('/')}`);
  const { value, request } = await configXhr(url, { username, password, signal });
  // A single link may come without its list.
  if (Array.isArray(value) || value?.link) return readDeployments([value].flat(), destinations);
  LOG.e('deployu', `getSelfDeployToken() ${host} gave no list, status ${request.status}`);
  throw new LinksFailure({ xhrStatus: request.status });
}

/** Whether the text can be a step of a path. Dots can't be escaped, and would lead elsewhere. */
const isPathStep = (text: string): boolean => !/^\.{0,2}$/.test(text);

function readDeployments(list: unknown[], destinations: readonly Destination[]): Deployment[] {
  const records = list.filter((each): each is Record<string, unknown> => Object(each) === each);
  return records.map((record) => {
    const dn = textOf(record.dn);
    const expires = Number(record.expires) || 0;
    return {
      dn,
      link: textOf(record.link) ?? '',
      expires,
      expiresTime: Date.now() + (expires - MARGIN_S) * 1000,
      label: labelFor(dn, destinations),
      firstname: textOf(record.firstname),
      lastname: textOf(record.lastname),
    };
  });
}

function textOf(value: unknown): string | undefined {
  return typeof value === 'string' || typeof value === 'number' ? String(value) || undefined : undefined;
}

function labelFor(dn: string | undefined, destinations: readonly Destination[]): string {
  if (!dn) return Locale.S.NoSoftphone;
  const isBehind = ({ number, prgDN, destTypes }: Destination) =>
    number === dn || (prgDN === dn && !destTypes?.attribute?.includes('user_entered'));
  return destinations.find(isBehind)?.clDisplayLabel || dn;
}

/** Finds a number's entry in a newer list. The number may have been known with its node's prefix. */
export function entryFor(dn: string | undefined, list: Deployment[], prefix = ''): Deployment | undefined {
  return (
    list.find((entry) => entry.dn === dn) ??
    list.findLast((entry) => entry.dn && prefix + entry.dn === dn) ??
    (!dn && list.length === 1 ? list[0] : undefined)
  );
}
