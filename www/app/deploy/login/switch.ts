import { build } from '../../core/build.ts';
import { nullFunc } from '../../core/namespace.ts';
import { replaceSettings, settings, type SettingsTree } from '../../core/settings/tree.ts';
import { deepCopy } from '../../core/utils/records.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { isAnotherOwner, isSameServer, ownerIn, type Owner } from '../../server/settings/owner.ts';
import { holdSaves } from '../../server/settings/stored/persistence.ts';
import { forgetStoredToken } from '../cloud-sign-in/authentication.ts';
import { forgetPending } from '../cloud-sign-in/pending.ts';
import { keepSignInState } from '../../server/settings/sign-in-state.ts';
import type { DeploymentConfig } from '../config/config.ts';

// A deployment code leads a client that has an account to another one. On the way there the settings change step by
// step; the file keeps the account of before until the new server has taken its user.

interface Former {
  tree: SettingsTree;
  owner: Owner;
  restoreSignIn(): void;
}

let former: Former | undefined;

const hasAccount = () => !build.browser && Boolean(SETTINGS.zamServer());

/**
 * Keeps the address of the configuration while another one is fetched: a client that has an account goes on asking its
 * own server for newer ones.
 */
export async function keepingAddress(fetched: Promise<DeploymentConfig>): Promise<DeploymentConfig> {
  const { configRequestUrl = '', configDownloadDate = 0 } = settings;
  try {
    return await fetched;
  } finally {
    if (hasAccount()) {
      Object.assign(settings, { configRequestUrl, configDownloadDate });
      void SETTINGS.save();
    }
  }
}

/** From here on, newer configurations come from the new address. */
export function beginSwitch({ url }: DeploymentConfig): void {
  if (!hasAccount()) return;
  former ??= {
    tree: deepCopy(settings),
    owner: ownerIn(settings.accounts?.name_of_account?.zam),
    restoreSignIn: keepSignInState(),
  };
  holdSaves(true);
  Object.assign(settings, { configRequestUrl: url, configDownloadDate: Date.now() });
}

/** The user has turned back: the client is what it was. */
export function undoSwitch(): void {
  if (!former) return;
  const { tree, restoreSignIn } = former;
  endSwitch();
  replaceSettings(tree);
  restoreSignIn();
  forgetPending();
  // The SDK's copy of the token may be the other account's by now. The settings have this one's.
  forgetStoredToken().catch(nullFunc);
  void SETTINGS.save();
}

export function endSwitch(): void {
  former = undefined;
  holdSaves(false);
}

/** Whether the way leads away from the server that knows the user. */
export function leavesServer(next: string): boolean {
  return former !== undefined && !isSameServer(next, former.owner.server);
}

/** Whether the way leads to somebody else's account, there or elsewhere. */
export function leavesAccount(next: Owner): boolean {
  return former !== undefined && isAnotherOwner(former.owner, next);
}
