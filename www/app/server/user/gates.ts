import { roof } from '../../core/roof.ts';
import { get as getSetting } from '../../core/settings/lookup.ts';
import { USER } from './index.ts';
import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { METRICS } from '../../core/view/metrics.ts';
import { isMinServer } from '../settings/versions/compare.ts';

const KOLBREK_KINDS = ['KOLBREK_Q770', 'KOLBREK_TQ_SEVEN', 'KOLBREK_Q8820'];

/** Whether the call server is of a Kolbrek kind. Decided with the first account, then kept for the life of the app. */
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

/** Whether the server's chats and the cloud's are shown side by side. */
export function isDualModeChat(): boolean {
  const dualMode = (getSetting('chatMode') ?? build.chatMode) === 'dual';
  const cloud = roof.Ferrun.getIsEnabled();
  LOG.d('UTILS', `isDualModeChat() dual mode: ${dualMode}, cloud platform enabled: ${cloud}`);
  return dualMode && cloud;
}

/** Whether this client can keep the account's emergency location up to date. */
export function isRayBaumActivated(): boolean {
  return (
    USER.raybaumScriptLoaded().state === 'fulfilled' &&
    Boolean(roof.PSP.supported()) &&
    USER.isPspEnabled() &&
    METRICS.STATIC_LAYOUT &&
    hasEmergencyLocationService()
  );
}

export function isWalkthroughShownForBasicUser(): boolean {
  return USER.isBasicUser() && hasEmergencyLocationService();
}

function callServerKind(): string | undefined {
  return USER.account.pbxType;
}

/** Whether the account names a provider of emergency locations, with the credential there. */
export function hasEmergencyLocationService(): boolean {
  const { raybaumSecret, raybaumUrl, heldOrdId } = USER.account;
  return Boolean(raybaumSecret && raybaumUrl && heldOrdId);
}
