import { Locale } from '../core/locale.ts';
import { LOG } from '../core/log.ts';
import { asList, fromJson, isObject, stringifyError } from '../core/utils/records.ts';

/** The kinds of failure that models and screens tell apart. */
export const ERROR_TYPE = {
  COMMS_TIMEOUT: -4,
  EXCEPTION: -3,
  COMMS_FAILED: -2,
  PARSE: -1,
  ERROR_RESPONSE: 0,
  UNEXPECTEDRESPONSE: 1,
  NOFAVOURITESGROUP: 2,
  TOOMANYSCHEDULES: 3,
  TOOMANYLOCATIONS: 4,
  OBJECTNOTFOUND: 5,
} as const;

/** An `Error` with which an operation on the server fails. An exception has no `errorType`. */
export interface ServerError<Data = unknown> {
  errorType: number;
  data?: Data;
}

/** The `data` of a request that got no good answer. Status 0 means that there was no answer. */
export interface HttpFailure {
  status: number;
  statusText: string;
  body: string;
}

function errorClass<Data = unknown>(kind: keyof typeof ERROR_TYPE, text: string) {
  return class Failure extends Error implements ServerError<Data> {
    static readonly Type = ERROR_TYPE[kind];
    static readonly Throw = (data?: Data): never => {
      throw new Failure(data);
    };
    static readonly Reject = (data?: Data): Promise<never> => Promise.reject(new Failure(data));

    readonly errorType = ERROR_TYPE[kind];
    readonly data?: Data;

    /** Leaves the server's words out of the message and the stack, as they may quote somebody. */
    constructor(data?: Data) {
      const { status } = Object(data) as Partial<HttpFailure>;
      super(typeof status === 'number' ? `${kind}: ${text} (status ${status})` : `${kind}: ${text}`);
      this.data = data;
    }

    override toString(): string {
      return this.data === undefined ? this.message : `${this.message} ${stringifyError(this.data)}`;
    }
  };
}

export const CommsFailTimeout = errorClass<undefined>('COMMS_TIMEOUT', 'no reply came in time');
/** `data` is the exception. */
export const ExceptionError = errorClass('EXCEPTION', 'the request could not be sent');
export const CommsFailError = errorClass<HttpFailure>('COMMS_FAILED', 'there was no good answer');
/** `data` is the reply's text. */
export const ParseError = errorClass<string>('PARSE', 'the reply could not be read');
/** `data` is the reply, which may have come with status 200. */
export const ErrorResponseError = errorClass('ERROR_RESPONSE', 'the reply reports an error');
/** `data` is the reply. */
export const UnexpectedResponseError = errorClass('UNEXPECTEDRESPONSE', 'the reply lacks what was asked for');
export const NoFavouritesGroupError = errorClass('NOFAVOURITESGROUP', 'there is no group of favourites');
export const TooManySchedulesError = errorClass('TOOMANYSCHEDULES', 'there are too many schedules');
export const TooManyLocationsError = errorClass('TOOMANYLOCATIONS', 'there are too many locations');
/** `data` is the id or the record. */
export const ObjectNotFoundError = errorClass('OBJECTNOTFOUND', 'there is no such object');

export function isServerError(value: unknown): value is ServerError {
  return typeof value === 'object' && value !== null && Object.hasOwn(value, 'errorType');
}

/** The record with which the server refused a request; undefined if there is none. */
export function refusalIn(error: unknown): { code?: number; message?: string } | undefined {
  const said = fromJson((error as ServerError<HttpFailure> | undefined)?.data?.body);
  return isObject(said) ? said : undefined;
}

/** The text that tells the user of a failed change. If the entry is gone, it doesn't ask to try again. */
export function failureText(error: unknown, usual: string): string {
  return error instanceof ObjectNotFoundError ? Locale.S.EntryGone : usual;
}

/** Throws a new instance of an error class, or any other value itself. */
export function Throw(kind: unknown, data?: unknown): never {
  throw typeof kind === 'function' ? new (kind as new (data: unknown) => unknown)(data) : kind;
}

export async function Reject(kind: unknown, data?: unknown): Promise<never> {
  return Throw(kind, data);
}

/** The reply's result, which must hold something. The caller names its type. */
export function checkHasResult<Result = unknown>(reply: unknown): Result {
  const result = resultOf(reply);
  if (result) return result as Result;
  LOG.e('comms', 'Response does not have a result!');
  throw new UnexpectedResponseError(reply);
}

/** One member of the reply's result, which must be there. */
export function checkHasResultMember<Value = unknown>(reply: unknown, member: string): Value {
  const result = Object(resultOf(reply));
  if (Object.hasOwn(result, member)) return result[member];
  LOG.e('comms', 'Response does not have a result with memberName!');
  throw new UnexpectedResponseError(reply);
}

/** The same for a list. */
export function checkHasResultList<Entry = unknown>(reply: unknown, member: string): Entry[] {
  const list = checkHasResultMember<Entry[] | Entry>(reply, member);
  return list ? asList(list) : UnexpectedResponseError.Throw(reply);
}

export function thenCheckHasList<Entry = unknown>(member: string): (reply: unknown) => Entry[] {
  return (reply) => checkHasResultList<Entry>(reply, member);
}

export function thenCheckHasMember<Value = unknown>(member: string): (reply: unknown) => Value {
  return (reply) => checkHasResultMember<Value>(reply, member);
}

const resultOf = (reply: unknown): unknown => (reply as { result?: unknown } | null | undefined)?.result;
