import { Locale, type TextKey } from '../../core/locale.ts';
import { busyStates, claimStates, stackStates as stack } from '../../softphone/constants.ts';

/** All that the softphone's line of state follows from. */
export interface SoftphoneFacts {
  isConfigured: boolean;
  stackState: number;
  busyState: number;
  claimState: number;
  hotdeskLabel: string;
  lacksMicrophone: boolean;
  lacksWebRTC: boolean;
  /** There is no network now, and there was none when the app started. */
  isOffline: boolean;
  startedOffline: boolean;
}

const stateTexts = new Map<number, TextKey>([
  [stack.PSP_Initialising, 'PSPInitialising'],
  [stack.PSP_Initialised, 'PSPInitialising'],
  [stack.PSP_ConfiguringGlobal, 'PSPInitialising'],
  [stack.PSP_AwaitingInitConfirmation, 'PSPInitialising'],
  [stack.PSP_GlobalConfigured, 'PSPInitialising'],
  [stack.PSP_QueryingConfigurationState, 'PSPInitialising'],
  [stack.PSP_QueryingCallsState, 'PSPInitialising'],
  [stack.PSP_ConfiguringSlot, 'PSPInitialising'],
  [stack.PSP_SlotConfigured, 'PSPInitialising'],
  [stack.PSP_Finalizing, 'PSPFinalizing'],
  [stack.PSP_RegisteringSlot, 'PSPRegistering'],
  [stack.PSP_InitFailed, 'PSPFailedToStart'],
  [stack.PSP_ConfigFailed, 'PSPConfigFailed'],
  [stack.PSP_SlotConfigFailed, 'PSPConfigFailed'],
  [stack.PSP_RegistrationFailed, 'PSPRegistrationFailed'],
  [stack.PSP_RegistrationLost, 'PSPRegistrationLost'],
  [stack.PSP_RegistrationStolen, 'PSPRegistrationStolen'],
  [stack.PSP_Offline, 'PSPOffline'],
]);

/** What is wrong with the softphone; empty while all is well. */
export function softphoneStateText(facts: SoftphoneFacts): string {
  const { S } = Locale;
  const { stackState, claimState, hotdeskLabel } = facts;
  if (facts.lacksWebRTC) return S.PleaseUseChrome;
  if (!facts.isConfigured) return S.PSPNotConfigured;
  if (facts.busyState === busyStates.PSP_Busy_ShuttingDownForRestart) return S.PSPRestarting;
  if (claimState === claimStates.CS_ClaimedElsewhere || claimState === claimStates.CS_ClaimsDisabledGone) {
    return S.PSPRegistrationStolen;
  }
  if (stackState === stack.PSP_Uninitialized) {
    if (facts.lacksMicrophone) return `${S.PSPDisabled} (${S.NoMicPerm})`;
    return facts.startedOffline ? S.PSPOffline : hotdeskLabel || S.PSPDisabled;
  }
  if (stackState === stack.PSP_SlotConfigured && facts.isOffline) return S.PSPOffline;
  const key = stateTexts.get(stackState);
  return key ? S[key] : hotdeskLabel;
}

const failures: readonly number[] = [
  stack.PSP_InitFailed,
  stack.PSP_ConfigFailed,
  stack.PSP_SlotConfigFailed,
  stack.PSP_RegistrationFailed,
  stack.PSP_RegistrationLost,
  stack.PSP_Offline,
];

export const isFailure = (stackState: number): boolean => failures.includes(stackState);
