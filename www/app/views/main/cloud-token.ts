import { Ferrun } from '../../cloud/index.ts';
import { LOG } from '../../core/log.ts';

/** Signs the meetings app in at the cloud. Without the cloud there is nothing to sign in to. */
export async function initialiseToken(): Promise<boolean> {
  if (!Ferrun.getFerrunSDK()) {
    LOG.e('Main', 'initialiseToken() the cloud SDK is not configured');
    return false;
  }
  await Ferrun.authenticate(await Ferrun.renewOrGetToken());
  return true;
}
