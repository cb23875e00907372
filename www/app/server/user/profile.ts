import { SERVICES } from '../services/index.ts';
import { fetchAdminSettings } from '../settings/admin.ts';
import { USER } from './index.ts';
import { post } from '../../core/bus.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { stringifyError } from '../../core/utils/records.ts';

/**
 * Call this after a reconnection. Restarts the client if the user's profile has changed on the server; otherwise
 * fetches the administrator's settings again. After a failure, the next reconnection retries.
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
    await fetchAdminSettings();
    post('refreshMoreMenu');
  } catch (error) {
    LOG.w('utils', `userProfileChangeRestartClient() failed: ${stringifyError(error)}`);
  }
}
