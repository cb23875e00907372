import { build } from '../../core/build.ts';
import { LOG } from '../../core/log.ts';
import { nullFunc } from '../../core/namespace.ts';
import { removePersistState } from '../../server/settings/sign-in-state.ts';
import { forgetStoredToken } from './authentication.ts';
import { forgetPending } from './pending.ts';
import { stopRenewal } from './renewal-timer.ts';
import { forgetToken } from './token.ts';
import { PSP } from '../../softphone/index.ts';
import { slots } from '../../core/slots.ts';

/** Removes all that an earlier cloud sign-in has left. */
export function resetForNewLogin(): void {
  LOG.i('AUTH', 'removeAuthCodePostToken()');
  stopRenewal();
  forgetPending();
  forgetToken();
  forgetStoredToken().catch(nullFunc);
  for (const key of ['authFlow', '__wzun_', 'upn', 'accountId'] as const) removePersistState(key);
  // Otherwise the device would go on setting the status at the user's places, with their credential.
  slots.PLATFORM_PLUGIN?.updateServiceGeofences('', '', []);
  if (build.browser && PSP.isPspOn()) void PSP.shutdown(true);
}
