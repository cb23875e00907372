import { LOG } from '../../core/log.ts';
import { neighbours } from '../../neighbours.ts';
import { STORAGE } from '../../store/storage.ts';

/** Signs the meetings app in at the cloud. Without the cloud there is nothing to sign in to. */
export async function initialiseToken(): Promise<boolean> {
  const { Ferrun } = neighbours;
  if (!Ferrun?.getFerrunSDK()) {
    LOG.e('Main', 'initialiseToken() the cloud SDK is not configured');
    return false;
  }
  const stored = await STORAGE.getFerrunToken();
  const token = stored ? await renew(stored) : await Ferrun.getFerrunToken();
  await Ferrun.authenticate(token);
  return true;
}

async function renew(stored: unknown): Promise<unknown> {
  const Ferrun = neighbours.Ferrun!;
  try {
    return await Ferrun.getAuthService().refresh(stored);
  } catch (error) {
    LOG.e('Main', `The cloud token was not refreshed: ${error}`);
    return Ferrun.getFerrunToken();
  }
}
