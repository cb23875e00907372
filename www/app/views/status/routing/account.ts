import { PHONE } from '../../../calls/dial/phone.ts';
import { IS_DESKTOP_CLIENT } from '../../../core/platform.ts';
import { isMinServer } from '../../../server/settings/versions/compare.ts';
import { SETTINGS } from '../../../server/settings/index.ts';
import type { CstaStatus, TerminalData } from '../../../server/user/phones/cti-records.ts';
import type { Destination } from '../../../server/user/numbers/destination-record.ts';
import { isKolbrekPbx, oneNumberServiceActive } from '../../../server/user/gates.ts';
import { USER } from '../../../server/user/index.ts';
import type { CallerLine, TqSevenLine } from '../../../server/user/state.ts';

/** All that decides where a status can send calls. */
export interface RoutingAccount {
  pbxType: string | undefined;
  isKolbrek: boolean;
  /** Whether the user has the one-number service: devices of the call server, and remote extensions. */
  hasOneNumber: boolean;
  hasAdminSettings: boolean;
  offersNoDiversion: boolean;
  /** Whether the editor has these two lists. Without one, a status keeps what it says of that. */
  choosesPhone: boolean;
  choosesCaller: boolean;
  /** What can ring, and what calls can be forwarded to. */
  destinations: readonly Destination[];
  forwardable: readonly Destination[];
  /** What the user can call with; and the same with the softphone's devices. */
  callable: readonly Destination[];
  devices: readonly Destination[];
  csta: CstaStatus;
  terminal: TerminalData;
  /** The one device behind all remote extensions. */
  remoteDeviceId: string | undefined;
  callerLines: readonly CallerLine[];
  tqSevenLines: readonly TqSevenLine[];
}

const isOffered = ({ type }: Destination): boolean => type !== 'DID';

export async function readRoutingAccount(): Promise<RoutingAccount> {
  const devices = await PHONE.getDialableFrom(true, false, true);
  const callable = await PHONE.getDialableFrom(true);
  const { pbxType } = USER.account;
  return {
    pbxType,
    isKolbrek: isKolbrekPbx(),
    hasOneNumber: oneNumberServiceActive(),
    hasAdminSettings: Object.keys(SETTINGS.getAdminSettings()).length > 0,
    offersNoDiversion: pbxType === 'KOLBREK_TQ_SEVEN' && isMinServer('9.5'),
    choosesPhone: IS_DESKTOP_CLIENT,
    choosesCaller: USER.isTqSevenFlexibleCLIActivated() || !USER.isFlexibleCLIActivated(),
    destinations: USER.getSrcDestinations().filter(isOffered),
    forwardable: USER.getDestinationsWithoutMDUG().filter(isOffered),
    callable,
    devices,
    csta: USER.getCstaStatus(),
    terminal: USER.fetchTerminalData(),
    remoteDeviceId: USER.parseRemoteExtCTIDevice()?.deviceId,
    callerLines: USER.getCLIList(),
    tqSevenLines: USER.getTqSevenCLIList(),
  };
}
