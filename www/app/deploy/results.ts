import { ERROR_TYPE, type HttpFailure, type ServerError } from '../server/errors.ts';

/** How a request for a configuration, or a check of the connection, can end. The softphone's stack uses the same. */
export const ResultCode = {
  NOT_SUPPORTED: -1,
  SERVER_REJECTED: 0,
  REQUEST_ALREADY_MADE: 1,
  STACK_FAILED: 2,
  STACK_STOPPED: 3,
  BAD_FORMAT: 4,
  INVALID_CONFIG: 5,
  REQUEST_CANCELLED: 6,
  CONNECTION_CHECKED: 7,
} as const;

/** Why a server was of no help. Users tell these numbers to their administrators. */
export const RedirectResults = {
  OK: 0,
  FAILED_UNKNOWN: 1,
  FAILED_EMPTY_RESPONSE: 2,
  FAILED_MISSING_PARAMS: 3,
  FAILED_REDIRECT_SERVER_HOST_NOT_FOUND: 10,
  FAILED_REDIRECT_SERVER_CONNECT_FAILED: 11,
  FAILED_REDIRECT_SERVER_SSL_ERROR: 12,
  FAILED_REDIRECT_SERVER_AUTH_FAILED: 13,
  FAILED_REDIRECT_SERVER_RECONNECT_FAILED: 14,
  FAILED_AUTH_TOKEN_NOT_FOUND: 15,
  FAILED_REQUEST_PIN: 16,
  FAILED_WRONG_PIN: 17,
  FAILED_CLOSED_PIN: 18,
  FAILED_CONFIG_SERVER_HOST_NOT_FOUND: 20,
  FAILED_CONFIG_SERVER_CONNECT_FAILED: 21,
  FAILED_CONFIG_SERVER_SSL_ERROR: 22,
  FAILED_CONFIG_TOKEN_NOT_FOUND: 23,
  FAILED_CONFIG_TMP_TOKEN_NOT_FOUND: 24,
  FAILED_ZAM_SERVER_HOST_NOT_FOUND: 30,
  FAILED_ZAM_SERVER_CONNECT_TIMEOUT: 31,
  FAILED_ZAM_SERVER_CONNECT_FAILED: 32,
  FAILED_ZAM_SERVER_SSL_ERROR: 33,
} as const;

/** Why a deployment has ended. */
export abstract class DeploymentFailure extends Error {
  /** One of `ResultCode`. */
  abstract readonly code: number;
}

/** One of the servers that a deployment needs was of no help. */
export class RedirectFailure extends DeploymentFailure implements ServerError<Pick<HttpFailure, 'status'>> {
  readonly errorType = ERROR_TYPE.COMMS_FAILED;
  readonly data: { status: number };
  readonly code = ResultCode.SERVER_REJECTED;
  /** One of `RedirectResults`. */
  readonly reason: number;
  /** 0 when no answer came. */
  readonly httpCode: number;
  readonly configUrl: string | undefined;

  constructor(reason: number, httpCode: number, configUrl?: string) {
    super(`Deployment failed with reason ${reason}, status ${httpCode}`);
    this.reason = reason;
    this.httpCode = httpCode;
    this.data = { status: httpCode };
    this.configUrl = configUrl;
  }
}

/** What came was no configuration. It is kept in `response`, and may hold passwords. */
export class InvalidConfig extends DeploymentFailure {
  readonly code = ResultCode.INVALID_CONFIG;
  readonly response: unknown;

  constructor(response: unknown) {
    super('The configuration lacks its general part or its accounts');
    this.response = response;
  }
}
