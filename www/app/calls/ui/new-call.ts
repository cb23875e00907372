import { build } from '../../core/build.ts';
import { Locale } from '../../core/locale.ts';
import { settings } from '../../core/settings/tree.ts';
import { PSP } from '../../softphone/index.ts';
import { autoDismissToast } from '../../widgets/notices/notices.ts';
import { isFindingHelp, isTalkingToHelp } from '../dial/help.ts';
import { PHONE_UI } from '../dial/phone-ui.ts';
import { PHONE } from '../dial/phone.ts';
import { isCallActive, isEhduCallActive } from './queries.ts';

/** The kinds of phone through which another call can be made now. */
export interface AllowedCalls {
  none?: boolean;
  all?: boolean;
  cti?: boolean;
  softphone?: boolean;
  ehdu?: boolean;
  /** Whether the user has to choose a phone. */
  prompt?: boolean;
  /** There are phones, but the running calls leave none of them free. */
  destsFiltered?: boolean;
}

/** Whether another call may be made now. The kinds of phone that may make it are noted in `allowed`. */
export function isNewCallAllowed(allowed?: AllowedCalls | null, quiet = false): boolean {
  const kinds = allowedKinds();
  const nothing = { none: !kinds, all: false, cti: false, softphone: false, ehdu: false };
  Object.assign(allowed ?? {}, nothing, kinds);
  if (!kinds && !quiet) autoDismissToast(Locale.S.NoMultipleCalls);
  return Boolean(kinds);
}

function allowedKinds(): AllowedCalls | undefined {
  if (isFindingHelp() || isTalkingToHelp()) return undefined;
  const isPhoneBusy = PHONE.phoneIsInUse();
  // Forced: the phone's own line takes no second call, even where the softphone can run beside it.
  const ehdu = !PHONE.phoneIsInUse(true);
  if (!isCallActive()) return { all: ehdu, cti: true, softphone: !isPhoneBusy, ehdu };

  const isReady = PSP.isPSPReady();
  if (PHONE_UI.isClientInConsultState()) {
    return isReady && PSP.isActiveCall() ? { softphone: !isPhoneBusy } : { cti: true };
  }
  if (isEhduCallActive() && isPhoneBusy) return settings.fullCTIEnabled ? { cti: true } : undefined;
  const isBuiltIn = !build.browser || PSP.isUsingWebPSP();
  if (isReady && (isPhoneBusy || (!isBuiltIn && PSP.isActiveCall()))) return { cti: true, ehdu };
  return { softphone: true, cti: true, ehdu, prompt: true };
}
