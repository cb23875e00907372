import { post, send } from '../../core/bus.ts';
import { Locale } from '../../core/locale.ts';
import { nullFunc } from '../../core/namespace.ts';
import { unlessDone } from '../../server/lost-answers.ts';
import { USER } from '../../server/user/index.ts';
import { DialogUtils } from '../../widgets/dialogs/dialog-utils.ts';
import { showSettingsAnew } from '../../widgets/dialogs/half-filled.ts';
import { clearRequests, fetchWhiteListRequests } from './inbox.ts';
import { clearAllWhiteListMembers, fetchWhiteListMembers } from './members.ts';

/** "enabled" hides the presence. The texts speak of the switch "Show Presence", which is then off. */
type Privacy = 'enabled' | 'disabled';

/**
 * The value that the user has just chosen. The server's notification of it may arrive before the response, or instead
 * of it.
 */
let requested: Privacy | undefined;

function reset(): void {
  clearAllWhiteListMembers();
  clearRequests();
}

const refreshMenus = () => post('menuItemsRefresh');

export async function setPresencePrivacy(showsPresence?: boolean): Promise<void> {
  if (showsPresence === undefined) return;
  const value = (requested = showsPresence ? 'disabled' : 'enabled');
  const isDone = async () => USER.account.presencePrivacyAccountSettings === value;
  try {
    await USER.getAccountInfo(false);
    await unlessDone(USER.updateAccountInfo({ presencePrivacyAccountSettings: value }), isDone);
  } finally {
    requested = undefined;
  }
  if (showsPresence) reset();
  refreshMenus();
}

export function onAccountPresenceSettingReceived(value?: string, fromEnterprise = false): void {
  if (!value) return;
  USER.account.presencePrivacyAccountSettings = value as Privacy;
  if (value === requested) return;
  const { PresenceAccountDisabled, PresenceEnterpriseEnabled, PresenceAccountEnabled } = Locale.S;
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
