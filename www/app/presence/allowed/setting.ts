import { post, send } from '../../core/bus.ts';
import { Locale } from '../../core/locale.ts';
import { nullFunc } from '../../core/namespace.ts';
import { USER } from '../../server/user/index.ts';
import { DialogUtils } from '../../widgets/dialogs/dialog-utils.ts';
import { showSettingsAnew } from '../../widgets/dialogs/half-filled.ts';
import { clearRequests, fetchWhiteListRequests } from './inbox.ts';
import { clearAllWhiteListMembers, fetchWhiteListMembers } from './members.ts';

/** "enabled" hides the presence. The texts speak of the switch "Show Presence", which is then off. */
type Privacy = 'enabled' | 'disabled';

/** The user's own change: the server's word of it may come before its answer. */
let requested: Privacy | undefined;

function reset(): void {
  clearAllWhiteListMembers();
  clearRequests();
}

const refreshMenus = () => post('menuItemsRefresh');

export async function setPresencePrivacy(showsPresence?: boolean): Promise<void> {
  if (showsPresence === undefined) return;
  const value = (requested = showsPresence ? 'disabled' : 'enabled');
  try {
    await USER.getAccountInfo(false);
    await USER.updateAccountInfo({ presencePrivacyAccountSettings: value });
  } finally {
    requested = undefined;
  }
  if (showsPresence) reset();
  refreshMenus();
}

export function onAccountPresenceSettingReceived(value?: string, fromEnterprise = false): void {
  if (!value || value === requested) return;
  const { PresenceAccountDisabled, PresenceEnterpriseEnabled, PresenceAccountEnabled } = Locale.S;
  USER.account.presencePrivacyAccountSettings = value as Privacy;
  reset();
  if (value === 'enabled') {
    DialogUtils.autoDismissToast(PresenceAccountDisabled);
    fetchWhiteListMembers().catch(nullFunc);
    fetchWhiteListRequests(true).catch(nullFunc);
  } else {
    DialogUtils.autoDismissToast(fromEnterprise ? PresenceEnterpriseEnabled : PresenceAccountEnabled);
  }
  send('refreshToggle', { value });
}

export function onEnterprisePresenceSettingReceived(value?: string): void {
  if (!value) return;
  const { account } = USER;
  account.presencePrivacyEnterpriseSettings = account.presencePrivacyAccountSettings = value as Privacy;
  if (value === 'disabled') {
    DialogUtils.autoDismissToast(Locale.S.PresenceEnterpriseDisabled);
    reset();
  }
  refreshMenus();
  send('refreshToggle', { value });
  showSettingsAnew();
}
