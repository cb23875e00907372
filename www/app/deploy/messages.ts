import type { TextKey } from '../core/locale.ts';
import { RedirectResults as Reason } from './results.ts';

/** What a person reads when something went wrong. */
export interface Explanation {
  text: TextKey;
  /** No server has answered: a status would mean nothing. */
  withoutStatus?: true;
}

/** By the reason why a deployment failed. */
export const deploymentMessages: Partial<Record<number, Explanation>> = {
  [Reason.FAILED_UNKNOWN]: { text: 'ServerConnectFail' },
  [Reason.FAILED_EMPTY_RESPONSE]: { text: 'ServerConnectFail' },
  [Reason.FAILED_MISSING_PARAMS]: { text: 'MissingInputParams' },
  [Reason.FAILED_REDIRECT_SERVER_HOST_NOT_FOUND]: { text: 'DeployuErrorRedirectHost', withoutStatus: true },
  [Reason.FAILED_REDIRECT_SERVER_CONNECT_FAILED]: { text: 'DeployConnectDeploymentFailed' },
  [Reason.FAILED_REDIRECT_SERVER_SSL_ERROR]: { text: 'DeployuErrorRedirectSsl', withoutStatus: true },
  [Reason.FAILED_REDIRECT_SERVER_AUTH_FAILED]: { text: 'DeployDeploymentAuthFailed' },
  [Reason.FAILED_REDIRECT_SERVER_RECONNECT_FAILED]: { text: 'DeployuErrorReconnect' },
  [Reason.FAILED_AUTH_TOKEN_NOT_FOUND]: { text: 'DeployUnkownToken2' },
  [Reason.FAILED_WRONG_PIN]: { text: 'WrongPin' },
  [Reason.FAILED_CLOSED_PIN]: { text: 'DeployClosedPin' },
  [Reason.FAILED_CONFIG_SERVER_HOST_NOT_FOUND]: { text: 'DeployuErrorDeployuHost', withoutStatus: true },
  [Reason.FAILED_CONFIG_SERVER_CONNECT_FAILED]: { text: 'DeployConnectConfigFailed' },
  [Reason.FAILED_CONFIG_SERVER_SSL_ERROR]: { text: 'DeployuErrorDeployuSsl', withoutStatus: true },
  [Reason.FAILED_CONFIG_TOKEN_NOT_FOUND]: { text: 'DeployGetConfigTokenFailed' },
  [Reason.FAILED_CONFIG_TMP_TOKEN_NOT_FOUND]: { text: 'SelfDeploymentExpired', withoutStatus: true },
};
export const otherDeploymentMessage: Explanation = { text: 'DeployuErrorSubject' };

/** By what a check of the connection to the client service server has found. */
export const connectionMessages: Partial<Record<number, Explanation>> = {
  [Reason.FAILED_ZAM_SERVER_HOST_NOT_FOUND]: { text: 'ZamErrorConnectHost', withoutStatus: true },
  [Reason.FAILED_ZAM_SERVER_CONNECT_TIMEOUT]: { text: 'ZamErrorConnectionTimeout' },
  [Reason.FAILED_ZAM_SERVER_SSL_ERROR]: { text: 'ZamErrorConnectSsl', withoutStatus: true },
};
export const otherConnectionMessage: Explanation = { text: 'ZamErrorConnectUnknown' };
