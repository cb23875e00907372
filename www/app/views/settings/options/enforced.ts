import { noticeSettings } from '../../../core/notice-kinds.ts';
import { settings } from '../../../core/settings/tree.ts';
import { PSP_AUDIO } from '../../../server/settings/calling-mode.ts';
import { SETTINGS } from '../../../server/settings/index.ts';
import { USER } from '../../../server/user/index.ts';
import { PSP } from '../../../softphone/index.ts';

/** Sets what follows from the account or the device, whatever was stored. */
export function enforceSettings(): void {
  const { sortOrder } = USER.account;
  if (SETTINGS.get('reverseNameOrdering') === undefined && sortOrder && sortOrder !== 'fname') {
    SETTINGS.set('reverseNameOrdering', true);
  }
  if (PSP.supported() && !PSP.isVideoSupported()) settings.defaultCallingMode = PSP_AUDIO;
  if (!USER.isTelephonyOnlyMode()) return;
  for (const { name, callsOnly } of noticeSettings)
    if (callsOnly === 'off') SETTINGS.set(`notify.${name}`, false);
  SETTINGS.setCallFloaterEnabled(true);
}
