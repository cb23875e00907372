import { LOG } from '../../core/log.ts';
import { fetchConfig, type DeploymentConfig } from '../config/config.ts';
import { askConfigServer } from '../config/server.ts';
import { RedirectFailure, RedirectResults } from '../results.ts';
import { softphoneIdle } from '../softphone-idle.ts';

/** Turns the token of a link that another device of the user shows into the user's configuration. */
export async function getConfigUrl(
  host: string,
  token: string,
  signal?: AbortSignal,
): Promise<DeploymentConfig> {
  await softphoneIdle();
  const { answer, status } = await askConfigServer('getTokenAndUrl', host, token, signal);
  LOG.i('deployu', `getConfigUrl() ${host} answered with status ${status}`);
  const { configtoken, url, error } = answer ?? {};
  if (configtoken && url) {
    const access = { configtoken: String(configtoken), url: String(url) };
    return fetchConfig(access, RedirectResults.FAILED_UNKNOWN, signal);
  }
  const isSpent = error === 'token not found';
  const refusal = isSpent
    ? RedirectResults.FAILED_CONFIG_TMP_TOKEN_NOT_FOUND
    : RedirectResults.FAILED_UNKNOWN;
  throw new RedirectFailure(answer ? refusal : RedirectResults.FAILED_CONFIG_SERVER_CONNECT_FAILED, status);
}
