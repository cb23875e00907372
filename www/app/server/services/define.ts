import { LOG } from '../../core/log.ts';
import { reportException } from '../../core/namespace.ts';
import { isServerError } from '../errors.ts';
import { untilDone } from '../leaving.ts';
import { setAnyway } from '../lost-answers.ts';
import { COMMS } from '../http/index.ts';
import type { Reply } from '../http/request-kinds.ts';

/** The tag and the text of a log line. */
type Line = readonly [tag: string, text: string];

interface Common {
  /** Names the request in the usage metrics. */
  counter?: string;
  lowPriority?: boolean | undefined;
  /**
   * Takes the caller's result out of the reply, and throws when it isn't there. Without this, the caller gets the
   * whole reply.
   */
  result?: (reply: unknown) => unknown;
  /** Log lines that are written before the request is sent. */
  debug?: Line;
  info?: Line;
  /** The error line in the log, or a function that does all that a failure needs. */
  failure?: Line | ((error: unknown) => void);
  /** Which failures are reported as exceptions. By default, those that are no server errors. */
  reports?: 'none' | 'all';
  /** On a failure, the caller gets undefined. */
  isOptional?: boolean;
  /** For a request that sets something: a name for what it sets. It is sent again if no answer comes. */
  sets?: string;
  /** Replaces the answer's promise, for work whose success also shows in other ways. */
  outcome?: (answer: Promise<unknown>) => Promise<unknown>;
}

/** An operation of the JSON servlet. */
interface Servlet extends Common {
  /** The name of a class of the client service model. A class of another package is named with it. */
  class: string;
  /** The method's name. By default, that of the class. */
  method?: string;
  req?: object;
  /** The server and the user, if not the account's own. */
  server?: string | undefined;
  user?: string | undefined;
  pass?: string | undefined;
  bypassConnectionCheck?: boolean | undefined;
  timeout?: number;
}

/** A REST route. */
interface Rest extends Common {
  path: string;
  /** By default GET. */
  method?: string;
  body?: unknown;
  /** The server, if not the account's own. */
  host?: string | undefined;
}

/** A service for web clients, as older servers have them. */
interface WebClient extends Common {
  service: string;
  method: string;
  body: unknown;
  contentType?: string;
}

/** A SOAP command, and the element of the reply that the caller gets. */
interface Soap extends Common {
  envelope: string;
  element: string;
}

/** A file of the download server, at its full address. */
interface Download extends Common {
  address: string;
}

/** A row for invalid arguments. The operation logs the line and rejects. */
interface Refusal {
  refusal: Line;
}

/** A record with an id, or the id itself. */
export type Identified = { id: number | string } | number | string;

type Row = Servlet | Rest | WebClient | Soap | Download | Refusal;
type Rows = Record<string, Row | ((...values: never[]) => Row)>;

type ResultOf<R> = R extends Refusal
  ? never
  : R extends { result: (reply: unknown) => infer Result }
    ? Result
    : R extends { class: string }
      ? Reply | undefined
      : R extends { envelope: string }
        ? Element
        : unknown;

type Operations<R extends Rows> = {
  [Name in keyof R]: R[Name] extends (...values: infer Values) => infer Made
    ? (...values: Values) => Promise<ResultOf<Made>>
    : () => Promise<ResultOf<R[Name]>>;
};

/** Makes an operation of each row. A row that depends on the operation's arguments is a function of them. */
export function define<R extends Rows>(rows: R): Operations<R> {
  const operations = Object.entries(rows).map(([name, row]) => {
    const operate = (...values: never[]) => perform(() => (typeof row === 'function' ? row(...values) : row));
    // All other operations change something, and a log out waits for them.
    return [name, name.startsWith('get') ? operate : (...values: never[]) => untilDone(operate(...values))];
  });
  return Object.fromEntries(operations);
}

export function refuse(tag: string, text: string): Refusal {
  return { refusal: [tag, text] };
}

/** Gives a reply its type without any check. */
export function typed<Value>(reply: unknown): Value {
  return reply as Value;
}

/**
 * Prepares a value for a place in a path. Characters that would lead elsewhere are escaped. Throws if the value
 * can't be a part of a path at all.
 */
export function inPath(value: string): string {
  if (/^\.{0,2}$/.test(value)) throw new Error(`"${value}" can't be a part of an address`);
  return value.replace(/[/\\?#%\s]/g, encodeURIComponent);
}

async function perform(describe: () => Row): Promise<unknown> {
  const row = describe();
  if ('refusal' in row) {
    LOG.e(...row.refusal);
    // oxlint-disable-next-line prefer-promise-reject-errors -- hosts know by the missing reason that nothing was sent
    return Promise.reject();
  }
  if (row.debug) LOG.d(...row.debug);
  if (row.info) LOG.i(...row.info);
  try {
    const answer = row.sets ? setAnyway(row.sets, () => send(row)) : send(row);
    const reply = await (row.outcome ? row.outcome(answer) : answer);
    return row.result ? row.result(reply) : reply;
  } catch (error) {
    tell(row, error);
    if (row.isOptional) return undefined;
    throw error;
  }
}

function send(row: Exclude<Row, Refusal>): Promise<unknown> {
  const { counter, lowPriority } = row;
  if ('class' in row) {
    const className = row.class.includes('.') ? row.class : `com.vorlund.kvt.ws.model.${row.class}`;
    return COMMS.zamRequest(className, row.method ?? methodOf(className), row);
  }
  if ('path' in row) {
    return COMMS.xhrRequest(row.path, row.method, row.host, row.body, undefined, lowPriority, counter);
  }
  if ('service' in row) {
    return COMMS.webRequest(row.service, row.body, row.method, counter, row.contentType, lowPriority);
  }
  if ('envelope' in row) {
    return COMMS.soapRequest('/kvt/ws/commands/collab', row.envelope, row.element, counter);
  }
  return COMMS.xhrRequestForCloudVersion(row.address, 'GET', lowPriority);
}

function methodOf(className: string): string {
  const name = className.slice(className.lastIndexOf('.') + 1);
  return name[0]!.toLowerCase() + name.slice(1);
}

function tell({ failure, reports }: Common, error: unknown): void {
  if (typeof failure === 'function') failure(error);
  else if (failure) LOG.e(...failure);
  const isUnexpected = error !== undefined && (reports === 'all' || !isServerError(error));
  if (isUnexpected && reports !== 'none') reportException(error);
}
