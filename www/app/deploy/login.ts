import { Locale } from '../core/locale.ts';
import { LOG } from '../core/log.ts';
import { reportException } from '../core/namespace.ts';
import { SETTINGS } from '../server/settings/index.ts';
import type { SettingsTree } from '../server/settings/tree.ts';
import type { DeploymentConfig } from './config.ts';
import { configError } from './errorDialog.ts';
import { askView } from './viewState.ts';
import { whatNext } from './whatNext.ts';

/** The configuration that waits for the user's password. */
let held: SettingsTree | undefined;

/** Takes a deployment's configuration. It names an account, or a user of the cloud platform. */
export function gotConfig({ config }: DeploymentConfig, credentials?: { password?: string }): void {
  const account = config.accounts.name_of_account?.zam;
  const isCloud = account?.auth_provider?.value === 'Ferrun' && Boolean(account.email);
  if (!isCloud && !(account?.user_name?.value && account.server_ip?.value)) {
    LOG.e('deployu', 'gotConfig() error');
    held = undefined;
    askView({ message: 'showErrorPage', errorMessage: Locale.S.CommsFailed });
    return;
  }
  held = config;
  if (isCloud || account.password?.value) void applyHeldConfig();
  else if (credentials?.password) applyPassword(undefined, credentials.password);
  else whatNext('password');
}

export function applyPassword(_user: string | undefined, password: string): void {
  const account = held?.accounts.name_of_account.zam;
  if (!account) return whatNext();
  account.password = { ...account.password, value: password };
  void applyHeldConfig();
}

/** Phones and desktops restart with it. */
async function applyHeldConfig(): Promise<void> {
  whatNext('spinner');
  try {
    await SETTINGS.applyConfig(held);
  } catch (error) {
    reportException(error);
    whatNext();
    configError(Locale.S.DeployuError, Locale.S.ConfigErrorDescr);
  }
}
