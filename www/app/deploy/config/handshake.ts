import { build } from '../../core/build.ts';
import { LOG } from '../../core/log.ts';
import { fetchConfig, type ConfigAccess, type DeploymentConfig } from './config.ts';
import { configXhr } from './xhr.ts';
import { nonceAnswer } from './nonce-answer.ts';
import { RedirectFailure, RedirectResults } from '../results.ts';

/** What the redirect servers say of a code that leads to no configuration. */
const refusals = new Map<unknown, number>([
  ['Authtoken not found', RedirectResults.FAILED_AUTH_TOKEN_NOT_FOUND],
  ['Need PIN', RedirectResults.FAILED_REQUEST_PIN],
  ['Wrong PIN', RedirectResults.FAILED_WRONG_PIN],
  ['Close PIN', RedirectResults.FAILED_CLOSED_PIN],
]);
/** The handshake's own token was too old, or another server's. A new one helps. */
const spentTokens: unknown[] = ['TOKEN EXPIRED', 'INVALID TOKEN'];
const MAX_RESTARTS = 3;

/**
 * Turns a deployment code into the configuration that it stands for. Rejects with a `RedirectFailure`, or with
 * `InvalidConfig`.
 */
export async function getRedirectConfig2(
  code: string,
  pin = '',
  signal?: AbortSignal,
): Promise<DeploymentConfig> {
  const access = await findConfig(code, pin, signal);
  return fetchConfig(access, RedirectResults.FAILED_CONFIG_SERVER_CONNECT_FAILED, signal);
}

/**
 * Asks the second server only if the first gives no nonce. Once the first one has begun to answer, its answer is final.
 */
async function findConfig(code: string, pin: string, signal?: AbortSignal): Promise<ConfigAccess> {
  const [first = '', second = ''] = build.settings.redirectServers;
  try {
    return await askServer(first, code, pin, signal);
  } catch (failure) {
    const isDown =
      failure instanceof RedirectFailure &&
      failure.reason === RedirectResults.FAILED_REDIRECT_SERVER_CONNECT_FAILED;
    if (!isDown) throw failure;
    return askServer(second, code, pin, signal);
  }
}

async function askServer(
  server: string,
  code: string,
  pin: string,
  signal?: AbortSignal,
): Promise<ConfigAccess> {
  const ask = async (step: string, path: string) => {
    const { value, request } = await configXhr(`${server}/api/v1/${path}`, { signal });
    LOG.i('deployu', `${server}: ${step} answered with status ${request.status}`);
    return { answer: value ?? {}, status: request.status };
  };
  const { nonceConstant } = build.settings;
  const encodedPin = pin && `&pin=${encodeURIComponent(pin)}`;

  for (let attempt = 0; ; attempt++) {
    const first = await ask('nonce', 'nonce?eptype=2');
    const { nonce } = first.answer;
    if (!nonce) {
      throw new RedirectFailure(RedirectResults.FAILED_REDIRECT_SERVER_CONNECT_FAILED, first.status);
    }

    const secret = nonceAnswer(String(nonce), nonceConstant);
    const second = await ask('token', `token?nonce=${encodeURIComponent(String(nonce))}&secret=${secret}`);
    const { token } = second.answer;
    if (!token) throw new RedirectFailure(RedirectResults.FAILED_REDIRECT_SERVER_AUTH_FAILED, second.status);

    const path = `getconfigtokenandurl/${encodeURIComponent(code)}?token=${encodeURIComponent(String(token))}`;
    const { answer, status } = await ask('code', path + encodedPin);
    const { configtoken, url } = answer;
    if (configtoken && url) return { configtoken: String(configtoken), url: String(url) };
    if (attempt < MAX_RESTARTS && spentTokens.includes(answer.error)) continue;
    const reason = refusals.get(answer.error) ?? RedirectResults.FAILED_REDIRECT_SERVER_RECONNECT_FAILED;
    throw new RedirectFailure(reason, status);
  }
}
