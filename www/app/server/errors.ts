import { LOG } from '../core/log.ts';
import { fromJson, isObject, stringifyError } from '../core/utils/records.ts';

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

/** What an operation on the server fails with. An exception has no `errorType`. */
export interface ServerError<Data = unknown> {
  errorType: number;
  data?: Data;
}

/** The `data` of a request that got no good answer. Status 0 stands for none at all. */
export interface HttpFailure {
  status: number;
  statusText: string;
  body: string;
}

function errorClass<Data = unknown>(errorType: number) {
  return class Failure implements ServerError<Data> {
    static readonly Type = errorType;
    static readonly Throw = (data?: Data): never => {
      throw new Failure(data);
    };
    static readonly Reject = (data?: Data): Promise<never> => Promise.reject(new Failure(data));

    readonly errorType = errorType;
    readonly data?: Data;

    constructor(data?: Data) {
      this.data = data;
    }

    toString(): string {
      return stringifyError(this);
    }
  };
}

/** No reply came in time. */
export const CommsFailTimeout = errorClass<undefined>(ERROR_TYPE.COMMS_TIMEOUT);
/** The request could not be sent. The data is the exception. */
export const ExceptionError = errorClass(ERROR_TYPE.EXCEPTION);
export const CommsFailError = errorClass<HttpFailure>(ERROR_TYPE.COMMS_FAILED);
/** The reply could not be read. The data is its text. */
export const ParseError = errorClass<string>(ERROR_TYPE.PARSE);
/** The reply reports an error, which may come with status 200. The data is the reply. */
export const ErrorResponseError = errorClass(ERROR_TYPE.ERROR_RESPONSE);
/** The reply lacks what was asked for. The data is the reply. */
export const UnexpectedResponseError = errorClass(ERROR_TYPE.UNEXPECTEDRESPONSE);
export const NoFavouritesGroupError = errorClass(ERROR_TYPE.NOFAVOURITESGROUP);
export const TooManySchedulesError = errorClass(ERROR_TYPE.TOOMANYSCHEDULES);
export const TooManyLocationsError = errorClass(ERROR_TYPE.TOOMANYLOCATIONS);
/** The data is the id or the record. */
export const ObjectNotFoundError = errorClass(ERROR_TYPE.OBJECTNOTFOUND);

export function isServerError(value: unknown): value is ServerError {
  return typeof value === 'object' && value !== null && Object.hasOwn(value, 'errorType');
}

/** What the server has said to a request that it refused; undefined where that is no record. */
export function refusalIn(error: unknown): { code?: number; message?: string } | undefined {
  const said = fromJson((error as ServerError<HttpFailure> | undefined)?.data?.body);
  return isObject(said) ? said : undefined;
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

export function thenCheckHasMember<Value = unknown>(member: string): (reply: unknown) => Value {
  return (reply) => checkHasResultMember<Value>(reply, member);
}

const resultOf = (reply: unknown): unknown => (reply as { result?: unknown } | null | undefined)?.result;
