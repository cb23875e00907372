import { expect, test } from 'vitest';
import { en } from '../../../lang/en.ts';
import { Locale } from '../../core/locale.ts';
import { constants as psp } from '../../softphone/constants.ts';
import { softphoneStateText, type SoftphoneFacts } from './softphone-texts.ts';

Object.assign(Locale, en);

const ready: SoftphoneFacts = {
  isConfigured: true,
  stackState: psp.PSP_Ready,
  busyState: psp.PSP_NotBusy_Started,
  claimState: psp.CS_Claimed,
  hotdeskLabel: '',
  lacksMicrophone: false,
  lacksWebRTC: false,
  isOffline: false,
  startedOffline: false,
};

test.each<[Partial<SoftphoneFacts>, string]>([
  [{}, ''],
  [{ hotdeskLabel: 'Logged out' }, 'Logged out'],
  [{ isConfigured: false, claimState: psp.CS_ClaimedElsewhere }, 'Not configured'],
  [{ lacksWebRTC: true, stackState: psp.PSP_InitFailed }, en.S.PleaseUseChrome],
  [{ busyState: psp.PSP_Busy_ShuttingDownForRestart, stackState: psp.PSP_Finalizing }, 'Restarting...'],
  [{ claimState: psp.CS_ClaimedElsewhere, stackState: psp.PSP_Uninitialized }, 'In use on another device'],
  [{ stackState: psp.PSP_Uninitialized }, 'Disabled'],
  [{ stackState: psp.PSP_Uninitialized, lacksMicrophone: true }, `Disabled (${en.S.NoMicPerm})`],
  [{ stackState: psp.PSP_SlotConfigured }, 'Starting...'],
  [{ stackState: psp.PSP_SlotConfigured, isOffline: true }, 'Offline'],
  [{ stackState: psp.PSP_RegistrationLost, hotdeskLabel: 'Logged out' }, 'Connection lost'],
])('%j reads "%s"', (facts, text) => {
  expect(softphoneStateText({ ...ready, ...facts })).toBe(text);
});
