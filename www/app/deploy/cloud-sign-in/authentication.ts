import type { Ferrun } from '../../../libs/ferrun-sdk.bundle/host.ts';
import { cloudSdk } from '../../cloud/sdk.ts';
import { LOG } from '../../core/log.ts';
import { takeOver } from './token.ts';

/** The longest wait for a renewal, as everybody who needs the token waits for it. */
const TIMEOUT_MS = 20_000;

let correlationId: string | undefined;

/** The SDK's service for tokens, for the tenant in force. */
export function authentication(): InstanceType<Ferrun['AuthenticationService']> {
  const { AuthenticationService, Config, Http } = cloudSdk();
  AuthenticationService.onRenewal = takeOver;
  const { appInfo } = Config;
  const provider: typeof Config.fetch = {
    fetch(url, init) {
      correlationId = new Headers(init.headers).get('x-vorlund-correlation-id') ?? undefined;
      return Config.fetch.fetch(url, init);
    },
  };
  return new AuthenticationService({ http: new Http(provider, () => TIMEOUT_MS, { appInfo }) });
}

/** Removes the SDK's own copy of the token, which the cloud's other parts use. */
export async function forgetStoredToken(): Promise<void> {
  await authentication().logout();
}

/** Logs the id by which the platform's operators find the last request. */
export function logCorrelationId(): void {
  if (correlationId) LOG.i('AUTH', `Correlation id: ${correlationId}`);
}

/** The status with which the platform has refused a request; 0 when no answer came. */
export function statusOf(failure: unknown): number {
  return (failure as { statusCode?: number } | undefined)?.statusCode ?? 0;
}
