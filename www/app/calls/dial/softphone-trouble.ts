import { Locale } from '../../core/locale.ts';
import { pause } from '../../core/utils/waiting.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { USER } from '../../server/user/index.ts';
import { isUsedFor, PspUseFlags } from '../../softphone/front/state.ts';
import { PSP } from '../../softphone/index.ts';
import type { Dialable } from './constants.ts';

/** Whether the softphone is to run here. It may still be starting. */
export function isSoftphoneWanted(): boolean {
  const isElsewhere = PSP.getStackClaimState() === PSP.CS_ClaimedElsewhere;
  const isPossible = PSP.supported() && !PSP.lacksWebRTC() && USER.isPspEnabled();
  return isPossible && Boolean(SETTINGS.get('general.use_softphone')) && !isElsewhere;
}

/** In ms. */
const LONGEST_START = 10_000;

/** Settles once the softphone can be chosen, if it is just starting. */
export async function softphoneStarted(): Promise<void> {
  const isStarting = () =>
    isSoftphoneWanted() &&
    isUsedFor(PspUseFlags.registration) &&
    !PSP.isPSPActive() &&
    PSP.getStackState() >= PSP.PSP_Uninitialized;
  const end = performance.now() + LONGEST_START;
  while (isStarting() && performance.now() < end) await pause(20);
}

interface Trouble {
  /** What is wrong, in a word. */
  text: string;
  /** A call from here would ring nowhere. If false, the call server rings the softphone where it is in use. */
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
