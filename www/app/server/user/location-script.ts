import { roof } from '../../core/roof.ts';
import { build } from '../../core/build.ts';
import { send } from '../../core/bus.ts';
import { Deferred } from '../../core/deferred.ts';
import { LOG } from '../../core/log.ts';
import { hasEmergencyLocationService, isWalkthroughShownForBasicUser } from './gates.ts';
import { loadScript } from '../../core/own-files.ts';
import { isMinServer } from '../settings/versions/compare.ts';
import { isPspEnabled } from './rights.ts';

const SCRIPT = 'libs/raybaum-location/raybaum-location.js';

/**
 * The pause before the component is loaded again after a failure, in ms. Without it, nobody knows where an
 * emergency call comes from.
 */
const RETRY = 60_000;

/** Settles with the load of the component. For most accounts it is never loaded. */
let script = Deferred.unheard();
let retry: ReturnType<typeof setTimeout> | undefined;

/** Loads the component for emergency locations, for accounts that have the service and may use the softphone. */
export function loadRaybaumScript(): Deferred {
  if (roof.PSP.supported() && isPspEnabled() && hasEmergencyLocationService()) {
    if (script.state === 'rejected') script = Deferred.unheard();
    void load(script);
  } else if (isMinServer('9.4') && (build.win10 || isWalkthroughShownForBasicUser())) {
    script.reject(new Error('Emergency locations are not for this account or client'));
  }
  return script;
}

/** The load of the component, to wait for or to ask for its state. */
export function raybaumScriptLoaded(): Deferred {
  return script;
}

async function load(waiting: Deferred): Promise<void> {
  try {
    await loadScript(SCRIPT);
  } catch (error) {
    LOG.d('USER', 'rayBaum script not loaded successfully');
    clearTimeout(retry);
    // The message reaches the footer, which then loads the component again.
    retry = setTimeout(() => send('reconfigureRayBaum'), RETRY);
    return waiting.reject(error);
  }
  LOG.d('USER', 'rayBaum script loaded successfully');
  waiting.resolve();
  if (build.win10 || build.osx) roof.RAYBAUM.launchNetworkHelper();
}
