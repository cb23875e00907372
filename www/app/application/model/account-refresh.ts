import { isEqual } from 'es-toolkit';
import { build } from '../../core/build.ts';
import { post, send } from '../../core/bus.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { isGroupPickupCall } from '../../server/user/gates.ts';
import { PICKUPCALL } from '../../calls/pickup.ts';
import { WHITELIST } from '../../presence/allowed/index.ts';
import { outdateAccount } from '../../server/user/account.ts';
import { USER } from '../../server/user/index.ts';

/** Fetches the account anew, and tells those whom a difference concerns. */
export async function refreshAccount(): Promise<void> {
  const before = USER.account;
  outdateAccount();
  const now = await USER.getAccountInfo(true);
  const changed = (...fields: string[]) => fields.some((field) => !isEqual(before[field], now[field]));

  if (build.davavaEnabled && Object.keys(before).length && changed('channelsSettings')) {
    LOG.d('model', 'handleNotif -> Restart required: the settings of the team channels are others');
    kivo.app.restart('', Locale.S.RestartNewAccountInfo);
  }
  const privacy = 'presencePrivacyAccountSettings';
  if (USER.isPresencePrivacyActivated() && before[privacy] && changed(privacy)) {
    WHITELIST.onAccountPresenceSettingReceived(now[privacy]);
  }
  if (changed('vorlundMeetingFlag')) {
    post('meetingsEnabledChange', { meetingsEnabled: now.vorlundMeetingFlag });
  }
  if (isGroupPickupCall() && changed('notifyPickupGroupCalls', 'notificationDelayTime')) {
    PICKUPCALL.onAccountPickupCallSettingReceived(now.notifyPickupGroupCalls, now.notificationDelayTime);
  }
  post('globalTogglePresenceChange', { val: now.globalGroupPresenceControl });
  await USER.getDestinations(true);
  send('refreshDestination');
}
