import { neighbours } from '../../neighbours.ts';
import { USER } from '../../server/user/index.ts';
import { get as getSetting } from '../../server/settings/values.ts';
import { build } from '../build.ts';
import { kivo } from '../kivo.ts';
import { LOG } from '../log.ts';
import { METRICS } from '../metrics.ts';
import { isMinServer } from './versions.ts';

export const IS_DESKTOP_CLIENT = build.browser || build.osx || build.win10;

const KOLBREK_KINDS = ['KOLBREK_Q770', 'KOLBREK_TQ_SEVEN', 'KOLBREK_Q8820'];

/** Known with the first account and the same for the life of the app. */
let kolbrekPbx: boolean | undefined;

/** Whether the account's call server is of a Kolbrek kind. */
export function isKolbrekPbx(): boolean {
  const kind = callServerKind();
  if (kind) kolbrekPbx ??= KOLBREK_KINDS.includes(kind);
  return kolbrekPbx ?? false;
}

export function oneNumberServiceActive(): boolean {
  return callServerKind() === 'KOLBREK_TQ_SEVEN' && isMinServer('9.2') && !USER.isBasicUser();
}

export function isGroupPickupCall(): boolean {
  if (!METRICS.STATIC_LAYOUT || USER.isBasicUser()) return false;
  const kind = callServerKind();
  return (
    (kind === 'KOLBREK_TQ_SEVEN' && isMinServer('9.2')) || (kind === 'KOLBREK_Q8820' && isMinServer('9.5'))
  );
}

export function isAndroidPushEnabled(): boolean {
  return build.android && kivo.app.androidPushSupportedServer && kivo.app.androidPushSupportedDevice;
}

/** Whether server chats and cloud chats stand side by side. */
export function isDualModeChat(): boolean {
  const dualMode = getSetting('chatMode') === 'dual';
  const cloud = neighbours.Ferrun?.getIsEnabled() ?? false;
  LOG.d('UTILS', `isDualModeChat() dual mode: ${dualMode}, cloud platform enabled: ${cloud}`);
  return dualMode && cloud;
}

/** Whether this client can keep the account's emergency location up to date. */
export function isRayBaumActivated(): boolean {
  const { PSP } = neighbours;
  return (
    USER.raybaumScriptLoaded().state === 'fulfilled' &&
    Boolean(PSP?.supported()) &&
    USER.isPspEnabled() &&
    METRICS.STATIC_LAYOUT &&
    hasEmergencyLocationService()
  );
}

export function isWalkthroughShownForBasicUser(): boolean {
  return USER.isBasicUser() && hasEmergencyLocationService();
}

export function isIpad(): boolean {
  const model = kivo.platformData?.HM;
  return build.ios && Boolean(model) && !model!.includes('iPhone');
}

/** Screen sizes in points and pixel ratios of the phones with a notch. */
const NOTCHED_SCREENS = ['375x812@3', '414x896@3', '414x896@2'];

export function detectNotchedIOSDevice(): boolean {
  return build.ios && NOTCHED_SCREENS.includes(`${screen.width}x${screen.height}@${devicePixelRatio}`);
}

function callServerKind(): string | undefined {
  return USER.account.pbxType;
}

/** Whether the account names a provider of emergency locations, with the credential there. */
export function hasEmergencyLocationService(): boolean {
  const { raybaumSecret, raybaumUrl, heldOrdId } = USER.account;
  return Boolean(raybaumSecret && raybaumUrl && heldOrdId);
}
