import { LOG } from '../../core/log.ts';
import { settings } from '../../core/settings/tree.ts';
import type { AllowedCalls } from '../ui/new-call.ts';
import { CALL_UI } from '../ui/index.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { isSameId } from '../../server/user/numbers/destination-record.ts';
import { updateDialablesBasedOnStatus } from './usable-phones.ts';
import { USER } from '../../server/user/index.ts';
import { releaseBusyLock } from './busy-lock.ts';
import { callUsing } from './call-using.ts';
import { NO_CHOICE, NO_ZAM, PROMPT, TAG, type Dialable, type DialOptions } from './constants.ts';
import { getDialableFrom, isUnselectedRemote } from './dialables.ts';
import { softphoneTrouble } from './softphone-trouble.ts';

/**
 * The phone that a call would be placed with. Where the user has to say, they are asked; without `ask` the answer is
 * `PROMPT` then. Rejects with one of `NO_CHOICE`.
 */
export async function getDialableForCall(
  allowed: AllowedCalls,
  { forcePrompt = false, softphoneOnly = false, preselected }: DialOptions = {},
  ask?: (candidates: readonly Dialable[]) => Promise<Dialable>,
): Promise<Dialable | typeof PROMPT> {
  LOG.d(TAG, 'getDialableForCall()');
  const candidates = await findCandidates(allowed, softphoneOnly);
  // An open chooser doesn't keep other dials out.
  releaseBusyLock();
  const byId = (id: unknown) => candidates.find((each) => isSameId(each.id, id));
  if (!candidates.length) return noneAvailable('no dialables available');
  if (preselected) return byId(preselected.id) ?? noneAvailable('the pre-selected dialable is not available');
  if (settings.brantlowMode) {
    const own = candidates.find(({ type }) => type === 'EHDU') ?? byId(NO_ZAM);
    return own ?? noneAvailable('Brantlow mode, but neither a hot-desk device nor a native phone');
  }

  // A phone whose call would ring nowhere is never chosen without asking.
  const only =
    candidates.length === 1 && !softphoneTrouble(candidates[0]!)?.isUseless ? candidates[0] : undefined;
  const usual = byId(callUsing());
  if (callUsing() === PROMPT || forcePrompt || allowed.prompt) {
    if (only && ((only === usual && isIdle(only)) || USER.isBasicUser())) return only;
  } else if (usual && (!usual.clHasSoftphone || usual.clSoftphoneActive || SETTINGS.isACD())) {
    return usual;
  }
  if (softphoneOnly && only) {
    LOG.i(TAG, 'getDialableForCall() - force video call with only available dialable.');
    return only;
  }
  return ask ? ask(candidates) : PROMPT;
}

/** The phones that can place a call now. With `allowed`, only those that can do so beside the running calls. */
export async function findCandidates(allowed?: AllowedCalls, softphoneOnly = false): Promise<Dialable[]> {
  const all = await getDialableFrom(true);
  if (!softphoneOnly) {
    const usable = all.filter((each) => each.deviceType !== 'RemoteExtension' || !isUnselectedRemote(each));
    return updateDialablesBasedOnStatus(usable, allowed);
  }
  const softphone = USER.getActiveSipPhoneDest();
  return softphone ? updateDialablesBasedOnStatus([softphone], allowed) : [];
}

function isIdle(dialable: Dialable): boolean {
  return CALL_UI.filterDestsIdle([dialable]).length !== 0;
}

function noneAvailable(why: string): Promise<never> {
  LOG.w(TAG, `getDialableForCall() ${why}`);
  return Promise.reject(NO_CHOICE.NONE_AVAILABLE);
}
