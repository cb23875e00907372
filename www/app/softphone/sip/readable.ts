import { mendAddresses } from './addresses.ts';

const LONG_NAMES = new Map([
  ['c', 'Content-Type'],
  ['f', 'From'],
  ['i', 'Call-ID'],
  ['l', 'Content-Length'],
  ['m', 'Contact'],
  ['o', 'Event'],
  ['r', 'Refer-To'],
  ['t', 'To'],
  ['v', 'Via'],
  ['x', 'Session-Expires'],
]);

/** The description of a call's sound: the whole body, or one of its parts. */
const SOUND = /^v=0\r?\n(?:[a-z]=.*(?:\r?\n|$))*/m;
/** In seconds. A timer for much more would end the call at once. */
const LONGEST_EXPIRY = 86_400;
const MAY_BRING_SOUND = /^CSeq:.*\b(?:INVITE|ACK|UPDATE)/im;

/**
 * Normalises a message for the library, which drops or refuses many valid forms of SIP: the phone wouldn't ring, or
 * would ring on after the caller has given up.
 */
export function readable(message: string): string {
  // The library answers a keep-alive, but not the answer to one.
  if (!message.trim()) return message;
  const [top = '', body = ''] = message.trimStart().split(/\r\n\r\n(.*)/s);
  const lines = top
    .replace(/\r\n[ \t]+/g, ' ')
    .split('\r\n')
    .flatMap(readLine);
  const head = mendAddresses(lines.join('\r\n'));
  const sound = SOUND.exec(body)?.[0]
    .split(/^(?=m=)/m)
    .map(readPart)
    .join('');
  if (!sound && !MAY_BRING_SOUND.test(head)) return `${head}\r\n\r\n${withReason(body)}`;
  const type = sound ? '\r\nContent-Type: application/sdp' : '';
  return `${head.replace(/\r\nContent-Type:.*/i, '')}${type}\r\n\r\n${sound ?? ''}`;
}

function readLine(line: string): string[] {
  const [, name, value = ''] = /^([^\s:]+)[ \t]*:(.*)$/.exec(line) ?? [];
  if (!name) return [withReason(line)];
  const longName = LONG_NAMES.get(name.toLowerCase()) ?? name;
  // Dropped, as the body's length may change here. The web socket frames the messages.
  if (/^content-length$/i.test(longName)) return [];
  if (/^via$/i.test(longName)) return value.split(',').map((each) => `Via:${each}`);
  if (/^expires$/i.test(longName)) return [`Expires: ${Math.min(Number(value), LONGEST_EXPIRY)}`];
  if (/-authenticate$/i.test(longName))
    return isAnswerable(value) ? [`${longName}:${withoutBody(value)}`] : [];
  return [`${longName}:${value}`];
}

/** Marks a refused part, such as video, as inactive: the library takes it for active, and wouldn't notice a hold. */
const readPart = (part: string): string =>
  /^m=\S+ 0 /.test(part) ? `${part.trimEnd()}\r\na=inactive\r\n` : part;

/** The library answers only the last challenge of several. */
const isAnswerable = (challenge: string): boolean =>
  /^\s*Digest\s/i.test(challenge) && !/\balgorithm\s*=(?!\s*"?MD5\b(?!-))/i.test(challenge);

/** Leaves `auth` only: the library prefers `auth-int`, which fails if a gateway has changed the body. */
const withoutBody = (challenge: string): string =>
  challenge.replace(/(\bqop\s*=\s*")[^"]*\bauth\b(?!-)[^"]*/i, '$1auth');

/** A status may come without words, or with any. The library reads neither. */
const withReason = (text: string): string => text.replace(/^(SIP\/2\.0 \d{3})\b.*/i, '$1 -');
