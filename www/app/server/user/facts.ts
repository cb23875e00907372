import { STATUS } from '../../presence/status/index.ts';
import type { facts } from '../../core/facts.ts';
import { isRayBaumActivated } from './gates.ts';
import { getUserLogin } from './login.ts';
import { isBasicUser, isTelephonyOnlyMode } from './rights.ts';
import { user } from './state.ts';

/** The account's answers to what the floors below ask. */
export const accountFacts: Omit<
  typeof facts,
  'callAudioPath' | 'isInMeet' | 'isInServiceMeet' | 'callCount' | 'useJsSdk'
> = {
  userLogin: getUserLogin,
  isTelephonyOnlyMode,
  isDND: () => STATUS.isDND(),
  controlsRingGroups: () => Boolean(user.account.allowGroupPresenceControl) && !isBasicUser(),
  needsEmergencyWarning: () => Boolean(user.account.e911WarningFlags),
  isRayBaumActivated,
};
