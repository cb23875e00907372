import { SERVICES } from '../../server/services/index.ts';
import { fetchAdminSettings } from '../../server/settings/admin.ts';
import { USER } from '../../server/user/index.ts';
import { Messenger } from '../bus.ts';
import { kivo } from '../kivo.ts';
import { Locale } from '../locale.ts';
import { LOG } from '../log.ts';
import { stringifyError } from './records.ts';

/**
 * After the client was cut off: restarts it when the user's profile has changed on the server, else fetches the
 * administrator's settings again. The next reconnection makes good what fails here.
 */
export async function userProfileChangeRestartClient(): Promise<void> {
  const current = USER.account.userProfileId;
  LOG.d('utils', `current UserProfile : ${current}`);
  try {
    const { result } = await SERVICES.getAccountInfo();
    if (result && result.userProfileId !== current) {
      LOG.d('utils', `changed UserProfile : ${result.userProfileId}`);
      kivo.app.restart('', Locale.S.RestartNewAccountInfo, Locale.S.AccountInfoUpdate);
      return;
    }
    LOG.d(
      'comms',
      'Fetch admin settings when user profile is not changed and web socket gets disconnected due to network disconnect or mobile client background.',
    );
    await fetchAdminSettings(true);
    Messenger.postBroadcastMessage({ name: 'refreshMoreMenu' });
  } catch (error) {
    LOG.w('utils', `userProfileChangeRestartClient() failed: ${stringifyError(error)}`);
  }
}
