import { Locale } from '../../core/locale.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { PSP } from '../../softphone/index.ts';
import type { Dialable } from './constants.ts';

interface Trouble {
  /** In a word. */
  text: string;
  /** A call from here would ring nowhere. Else the call server rings the softphone where it is in use. */
  isUseless: boolean;
}

/** Why the user's own softphone doesn't run here. Nothing for any other phone. */
export function softphoneTrouble({ clHasSoftphone, clSoftphoneActive }: Dialable): Trouble | undefined {
  if (!clHasSoftphone || clSoftphoneActive || SETTINGS.isACD()) return undefined;
  const { PSPRegistrationStolen, PSPNotAvailable, PSPDisabled } = Locale.S;
  const claim = PSP.getStackClaimState();
  if (claim === PSP.CS_ClaimedElsewhere || claim === PSP.CS_ClaimsDisabledGone)
    return { text: PSPRegistrationStolen, isUseless: false };
  return { text: PSP.isPspOn() || PSP.lacksWebRTC() ? PSPNotAvailable : PSPDisabled, isUseless: true };
}
