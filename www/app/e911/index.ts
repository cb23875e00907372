import { raybaumAuditLog } from './audit.ts';
import { eventTypeObj } from './constants.ts';
import { isNetworkHelperLaunched, launchNetworkHelper } from './helper-launch.ts';
import { drop, getInstance, init, openLocationUpdate, reconfigureComponent } from './indicator.ts';
import { downloadInstaller } from './installer.ts';
import { forgetStaleLocation, getLocationDetails } from './location.ts';

/** The app's side of the emergency location. The component in `www/libs/raybaum-location/` finds it. */
export const RAYBAUM = {
  eventTypeObj,
  init,
  drop,
  getInstance,
  reconfigureComponent,
  openLocationUpdate,
  getLocationDetails,
  forgetStaleLocation,
  raybaumAuditLog,
  launchNetworkHelper,
  isNetworkHelperLaunched,
  downloadInstaller,
};
