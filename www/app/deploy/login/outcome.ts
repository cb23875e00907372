import type { TextKey } from '../../core/locale.ts';
import {
  connectionMessages,
  deploymentMessages,
  otherConnectionMessage,
  otherDeploymentMessage,
  type Explanation,
} from '../messages.ts';
import { RedirectResults, ResultCode } from '../results.ts';

/** The pages of the deployment view. */
export type PageName =
  'AUTH_CODE' | 'PIN' | 'PASSWORD' | 'SPINNER' | 'ERROR' | 'MANUAL_LOGIN' | 'DIAGNOSTICS';

/** How a step has failed: with one of `ResultCode`, and for some of them the reason and the server's status. */
export interface Failure {
  code?: number;
  reason?: number;
  httpCode?: number;
}

const namedPages = {
  spinner: 'SPINNER',
  password: 'PASSWORD',
  /** The password was wrong. */
  wpassword: 'PASSWORD',
  changeCredentials: 'MANUAL_LOGIN',
  error: 'ERROR',
} as const satisfies Record<string, PageName>;

/** Where a step leads: to a page, or to a failure's. Without either the person begins again. */
export type Outcome = keyof typeof namedPages | Failure | null | undefined;

interface Decision {
  page: PageName;
  text?: TextKey;
  /** The number and the server's status that the person can tell the administrator. */
  error?: { number: number; status: number };
}

/** The page and the message that follow on an outcome. */
export function decide(outcome: Outcome, hasTypedPassword: boolean): Decision {
  if (typeof outcome === 'string') {
    const isRefused = outcome === 'wpassword' && hasTypedPassword;
    return { page: namedPages[outcome], ...(isRefused && { text: 'InvalidPassword' }) };
  }
  const { code, reason = 0, httpCode = 0 } = outcome ?? {};
  switch (code) {
    case ResultCode.SERVER_REJECTED: {
      if (reason === RedirectResults.FAILED_REQUEST_PIN) return { page: 'PIN' };
      const page = reason === RedirectResults.FAILED_WRONG_PIN ? 'PIN' : 'AUTH_CODE';
      return { page, ...explained(deploymentMessages[reason] ?? otherDeploymentMessage, reason, httpCode) };
    }
    case ResultCode.CONNECTION_CHECKED:
      return {
        page: 'AUTH_CODE',
        ...explained(connectionMessages[reason] ?? otherConnectionMessage, reason, httpCode),
      };
    case ResultCode.NOT_SUPPORTED:
    case ResultCode.STACK_FAILED:
    case ResultCode.STACK_STOPPED:
    case ResultCode.BAD_FORMAT:
    case ResultCode.INVALID_CONFIG:
      return { page: 'AUTH_CODE', text: 'DeployDeploymentAuthFailed' };
    case ResultCode.REQUEST_CANCELLED:
      return { page: 'AUTH_CODE', text: 'DeployUnknownError' };
    default:
      return { page: 'AUTH_CODE' };
  }
}

function explained({ text, withoutStatus }: Explanation, reason: number, httpCode: number) {
  const error = { number: reason, status: withoutStatus ? 0 : httpCode };
  return { text, ...(reason && { error }) };
}
