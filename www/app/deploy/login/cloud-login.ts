import { SETTINGS } from '../../server/settings/index.ts';
import { WZAUTHMODEL } from '../cloud-sign-in/index.ts';

/** Gets a token from the cloud platform, by its sign-in page if need be. The login goes on with it. */
export async function signInToCloud(
  email = SETTINGS.getPrimaryEmail(),
  principalName = SETTINGS.getUPN(),
): Promise<void> {
  try {
    await WZAUTHMODEL.reLoginWithToken(email, { loginFromDeployu: true }, principalName);
  } catch (error) {
    WZAUTHMODEL.stopSpinner(error);
  }
}
