export type Header = [name: string, value: string];

/** A SIP message. A request has a method and a target, a response has a status. */
export interface Message {
  method?: string;
  target?: string;
  status?: number;
  /** In order, with their names as they were received. */
  headers: Header[];
  body: string;
}

/**
 * Thrown for a message that can't be parsed. It has the parts that could be read, which may be enough for an
 * answer.
 */
export class Malformed extends Error {
  readonly headers: Header[];

  constructor(why: string, headers: Header[]) {
    super(why);
    this.headers = headers;
  }
}

const shortNames = new Map(
  Object.entries({
    v: 'Via',
    f: 'From',
    t: 'To',
    i: 'Call-ID',
    m: 'Contact',
    c: 'Content-Type',
    l: 'Content-Length',
    o: 'Event',
    r: 'Refer-To',
  }),
);
const shortForms = new Map([...shortNames].map(([short, name]) => [name, short]));

/** The headers that every message has and a response repeats. */
const essentials = ['Via', 'From', 'To', 'Call-ID', 'CSeq'];

/** Parses one frame of the web socket, which is one message. */
export function parse(text: string): Message {
  const [head = '', body = ''] = text.split(/\r\n\r\n(.*)/s);
  const [start = '', ...lines] = head.replace(/\r\n[ \t]+/g, ' ').split('\r\n');
  const headers = lines.map(headerOf).filter((found) => found !== undefined);
  const [, method, target] = /^([A-Z]+) (sips?:\S+) SIP\/2\.0$/.exec(start) ?? [];
  const status = Number(/^SIP\/2\.0 ([1-6]\d\d)\b/.exec(start)?.[1]) || undefined;
  const message = { method, target, status, headers, body };

  const missing = essentials.find((name) => !header(message, name));
  const length = header(message, 'Content-Length');
  if (!method && !status) throw new Malformed('The first line is no SIP', headers);
  if (headers.length < lines.length) throw new Malformed('A line is no header', headers);
  if (missing) throw new Malformed(`There is no ${missing}`, headers);
  if (method && cseqOf(message).method !== method) throw new Malformed('CSeq names another method', headers);
  if (length && Number(length) !== Buffer.byteLength(body))
    throw new Malformed('The length is wrong', headers);
  return message;
}

function headerOf(line: string): Header | undefined {
  const [, name, value = ''] = /^([\w.!%*+`'~-]+)[ \t]*:(.*)$/.exec(line) ?? [];
  return name ? [shortNames.get(name.toLowerCase()) ?? name, value.trim()] : undefined;
}

export function header({ headers }: Pick<Message, 'headers'>, wanted: string): string {
  return headers.find(([name]) => name.toLowerCase() === wanted.toLowerCase())?.[1] ?? '';
}

export function cseqOf(message: Message): { number: number; method: string } {
  const [, number, method = ''] = /^(\d+)\s+(\w+)$/.exec(header(message, 'CSeq')) ?? [];
  return { number: Number(number), method };
}

/** Without words: they are optional. */
export const statusLine = (status: number) => `SIP/2.0 ${status} `;

/** Writes a message correctly, but in the forms that softphones rarely meet: short names, capitals and folded lines. */
export function write({ method, target, status, headers, body }: Message): string {
  const start = status ? statusLine(status) : `${method} ${target} SIP/2.0`;
  const all: Header[] = [...headers, ['Content-Length', String(Buffer.byteLength(body))]];
  const lines = all.map(([name, value]) => {
    const folded = value.replace(/[\r\n]/g, ' ').replace(/;(?=[^<>"]*$)/, '\r\n\t;');
    return `${shortForms.get(name) ?? name.toUpperCase()} : ${folded}`;
  });
  return [start, ...lines, '', body].join('\r\n');
}

/** The headers that a response repeats from its request. The tag identifies this side of the dialog. */
export function echoed(request: Pick<Message, 'headers'>, tag: string): Header[] {
  const isEssential = ([name]: Header) =>
    essentials.some((each) => each.toLowerCase() === name.toLowerCase());
  const tagged = ([name, value]: Header): Header =>
    name.toLowerCase() === 'to' && !parameter(value, 'tag') ? [name, `${value};tag=${tag}`] : [name, value];
  return request.headers.filter(isEssential).map(tagged);
}

/** The address in a text such as `"Ann" <sip:2001@host>;tag=1`. The name may contain brackets. */
export function addressIn(value: string): string {
  const bare = value.replace(/^\s*"(?:[^"\\]|\\.)*"/, '');
  return /<([^>]*)>/.exec(bare)?.[1] ?? bare.split(';')[0]!.trim();
}

/** The user in an address, or in a header with one. */
export function userIn(value: string): string {
  return unescaped(/^sips?:([^@]*)@/.exec(addressIn(value))?.[1] ?? '');
}

export function unescaped(text: string): string {
  return text.replace(/%([\da-f]{2})/gi, (_, code: string) => String.fromCharCode(parseInt(code, 16)));
}

/** A parameter of the header itself, not of the address in it. */
export function parameter(value: string, name: string): string | undefined {
  return new RegExp(`;\\s*${name}=([^;,\\s]+)`, 'i').exec(value.slice(value.lastIndexOf('>') + 1))?.[1];
}

export function named(name: string | undefined, user: string, host: string, scheme = 'sip'): string {
  const shown = name ? `"${name.replace(/["\\]/g, '\\$&')}" ` : '';
  return `${shown}<${scheme}:${encodeURIComponent(user).replace('%2B', '+')}@${host}>`;
}
