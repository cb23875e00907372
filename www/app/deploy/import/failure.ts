import type { Destination } from '../../server/user/numbers/destination-record.ts';
import type { Deployment } from '../self/entries.ts';
import type { ImportCredentials } from './credentials.ts';

/** Why an account was not imported. Users tell these numbers to their administrators. */
export const ERROR = {
  USER_ABORT: 0,
  UNKNOWN: 40,
  NETWORK: 41,
  NETWORK_TIMEOUT: 42,
  UNAUTHORIZED: 43,
  MISSING_ACCOUNT_DATA: 44,
  MISSING_DEPLOYMENT: 45,
  DEPLOYMENT_MISMATCH: 46,
  PROG_ABORT: 47,
  IMPORT_NOT_SUPPORTED: 48,
} as const;

/** Its members hold passwords and links: only its message may stand in a log. */
export class ImportFailure extends Error {
  /** One of `ERROR`. */
  readonly code: number;
  readonly credentials?: ImportCredentials | undefined;
  /** What a request failed with. */
  readonly srcError?: unknown;
  /** The deployments among which only the user can choose. */
  readonly deployments?: Deployment[];
  /** The deployments of which none fits. */
  readonly deployData?: Deployment[];
  readonly destinations?: readonly Destination[];

  constructor(code: number, circumstances: Partial<ImportFailure> = {}) {
    super(`Import failed with code ${code}`);
    this.code = code;
    Object.assign(this, circumstances);
  }
}
