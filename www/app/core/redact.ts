import { PRIVATE_NUMBER } from './text/unpublished-numbers.ts';

/** Makes the text that a log shows in place of a secret. */
type Hash = (secret: string) => string;

/**
 * The names of values that a log must not show, in lower case. Names that contain "password" or end in "token" or
 * "secret" count as well.
 */
const secretNames = [
  'pin',
  'authpin',
  'voicemailpin',
  'passwd',
  'user_name',
  'email',
  'configrequesturl',
  'calendarintegration',
  'code',
  'authcode',
  'code_verifier',
  'authorization',
  'jzvczyjizsayu',
  // A push token, a mailbox with its PIN, and the keys typed during a call.
  'serviceinfo',
  'sessionhandle',
  'dialdigits',
  // People also type into the search to dial, and a number may be followed by a PIN.
  'searchcontact',
  // The login at a conference, and the records that contain it.
  'personalid',
  'participantid',
  'dialindtmf',
].join('|');
const isSecret = new RegExp(`password|(?:token|secret)$|^(?:${secretNames})$`, 'i');
/** The same names as a pattern for texts. The lookahead for "password" avoids backtracking through long names. */
const secretName = String.raw`(?=[\w.-]*password)[\w.-]+|[\w.-]*(?:token|secret)|${secretNames}`;

const secretMembers = members(secretName);
/** The softphone's messages are JSON texts in which the number 1003 stands for the SIP password. */
const sipPasswords = members('1003');

/** Secrets in addresses and headers: the first group is what precedes the secret, the second the secret. */
const secretsAfter = [
  new RegExp(String.raw`((?:[?&#]|%3F|%26|%23)(?:${secretName})(?:=|%3D))([^&#\s"'<>\\]+)`, 'gi'),
  /((?:\/|%2F)(?:authtoken|getconfigtokenandurl)(?:\/|%2F))([^/?#\s"'<>\\]+)/gi,
  /(\/wd\/[^?\s"'<>\\]*\?)([^#\s"'<>\\]+)/g,
  /(\bmeets\/[^/\s]+\/users\/)([^/?#\s"'<>\\]+)/g,
  /(\b(?:Basic|Bearer) )([\w.~+/=-]{16,})/g,
];

/** What a log shows for a member of a record. */
export function redact(name: string, value: unknown, hash: Hash): unknown {
  if (!value) return value;
  if (!isSecret.test(name)) {
    return typeof value === 'string' && /^slot/i.test(name) ? hideSipPasswords(value) : value;
  }
  // A sign-in code is a text. A number here is the code of an error or a state.
  if (name === 'code' && typeof value === 'number') return value;
  const setting = Object(value) as { value?: unknown; access?: unknown };
  if (typeof setting.value !== 'string' || !setting.value) return hash(String(value));
  const hidden = hash(setting.value);
  return 'access' in setting ? { access: setting.access, value: hidden } : { value: hidden };
}

/** Gives what a log shows for a member. An unpublished number is hidden, also as a part of a contact's search text. */
export function obfuscate(name: string, value: unknown, unpublished: readonly string[]): unknown {
  if (typeof value !== 'string' || !value) return value;
  const shows =
    name === '_searchString'
      ? (number: string) => value.includes(number)
      : (number: string) => value === number;
  return unpublished.some((number) => number && shows(number)) ? PRIVATE_NUMBER : value;
}

/** Hides the secrets inside a text: those in JSON, in the parameters and paths of addresses, and in sign-in headers. */
export function hideSecrets(text: string, hash: Hash): string {
  // A secret that is already hashed stays as it is. In an address, only "Hash:" is left of it, as a blank ends the
  // value.
  const hide = (secret: string) => (!secret || /^Hash:( [\da-f]{32})?$/.test(secret) ? secret : hash(secret));
  const json = hideSipPasswords(hideMembers(text, secretMembers, hide));
  return secretsAfter.reduce(
    (shown, pattern) => shown.replace(pattern, (_, before: string, secret: string) => before + hide(secret)),
    json,
  );
}

function hideSipPasswords(text: string): string {
  return hideMembers(text, sipPasswords, () => '*'.repeat(11));
}

/**
 * Finds where the value of a member with a text begins, in JSON text or in JSON that stands as a text inside
 * other JSON, where each quote carries the same number of backslashes (group 1). The member may be a setting,
 * which has its text in `value`.
 */
function members(names: string): RegExp {
  const setting = String.raw`\{[^{}]*?\1"value\1"\s*:\s*`;
  return new RegExp(String.raw`(?<!\\)(\\*)"(?:${names})\1"\s*:\s*(?:${setting})?\1"`, 'gi');
}

function hideMembers(text: string, member: RegExp, hide: Hash): string {
  let shown = '';
  let done = 0;
  member.lastIndex = 0;
  for (let found = member.exec(text); found; found = member.exec(text)) {
    const start = member.lastIndex;
    const end = endOfText(text, start, found[1]!.length);
    shown += text.slice(done, start) + hide(text.slice(start, end));
    done = member.lastIndex = end;
  }
  return shown + text.slice(done);
}

/** Finds the quote that ends a value. Quotes and backslashes inside the value are escaped once more than that one. */
function endOfText(text: string, start: number, backslashes: number): number {
  const quote = /(?<!\\)(\\*)"/g;
  quote.lastIndex = start;
  for (let found = quote.exec(text); found; found = quote.exec(text)) {
    const count = found[1]!.length;
    if (count % (2 * backslashes + 2) === backslashes) return found.index + count - backslashes;
  }
  return text.length;
}
