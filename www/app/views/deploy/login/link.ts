/** What an address that leads to the login page may bring along. */
export interface LoginLink {
  /** Who is to log in, without the company that `ent` names. */
  user: string;
  enterprise: string;
  password: string;
  /** From a mail: lets the user set a new password without the old one. */
  token: string;
  /** The e-mail address for a guest's new password. */
  email: string;
  /** Whether the link opens the page on which a guest asks for a new password. */
  resets: boolean;
  /** Whether the link offers that page. */
  offersReset: boolean;
  features: string[];
}

export function readLoginLink(query: string): LoginLink {
  const given = Object.fromEntries(partsOf(query).map((part) => [nameOf(part), valueOf(part)]));
  const { email = '', ent = '', pw = '', token = '', pwreset = '', features = '', uname = '' } = given;
  const user = email || given.user || uname;
  return {
    user,
    enterprise: ent,
    password: pw,
    token,
    email,
    resets: ['true', '1'].includes(pwreset),
    offersReset: Boolean(uname || (user && ent)),
    features: features.split(',').filter(Boolean),
  };
}

/** The query without what nobody may find in the browser's history. */
export function withoutSecrets(query: string): string {
  const kept = partsOf(query).filter((part) => !['pw', 'token'].includes(nameOf(part)));
  return kept.length ? `?${kept.join('&')}` : '';
}

export const addressWithoutSecrets = ({ pathname, search, hash }: Location): string =>
  pathname + withoutSecrets(search) + hash;

const partsOf = (query: string): string[] => query.split(/[?&;]/).filter(Boolean);
const nameOf = (part: string): string => part.split('=')[0]!;

function valueOf(part: string): string {
  const text = part.slice(nameOf(part).length + 1).replaceAll('+', ' ');
  try {
    return decodeURIComponent(text);
  } catch {
    // People write such addresses too.
    return text;
  }
}
