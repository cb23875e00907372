import { neighbours } from '../neighbours.ts';
import { SETTINGS } from '../server/settings/index.ts';
import { whatNext } from './whatNext.ts';

/** Gets a token from the cloud platform, by its sign-in page if need be. The login goes on with it. */
export async function signInToCloud(
  email = SETTINGS.getPrimaryEmail(),
  principalName = SETTINGS.getUPN(),
): Promise<void> {
  const { WZAUTHMODEL } = neighbours;
  if (!WZAUTHMODEL) return whatNext('error');
  try {
    await WZAUTHMODEL.reLoginWithToken(email, { loginFromDeployu: true }, principalName);
  } catch (error) {
    WZAUTHMODEL.stopSpinner(error);
  }
}
