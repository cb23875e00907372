import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { settings } from '../../core/settings/tree.ts';
import { md5Of } from '../../core/text/md5.ts';
import { createRealUUID } from '../../core/utils/uuid.ts';
import { locationReference } from '../../e911/reference.ts';
import { PHONE } from '../../calls/dial/phone.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { USER } from '../../server/user/index.ts';
import { messages } from '../constants.ts';
import { webMacAddress } from '../web/config.ts';
import { prepareClaim } from './claim.ts';
import { engine } from './engine.ts';
import { broadcast, front, isPSPActive, isUsingLegacyPhone, isUsingWebPSP } from './state.ts';

const WEB_CODECS = ['opus', 'g722', 'pcmu', 'pcma'];
const NATIVE_CODECS = ['opus', 'g722.1', 'g722', 'pcmu', 'pcma', 'g729'];

/** Whether calls go by way of the border gateway. The setting is "1" or true. */
export function usesGateway(): boolean {
  return Number(SETTINGS.get('general.use_quorrel')) === 1;
}

/** The SIP account as the settings have it: by way of the border gateway, or at the call server itself. */
export function getCurrentAccountSettings(): Record<string, unknown> {
  const isRemote = isUsingWebPSP() || usesGateway();
  const branch: Record<string, unknown> =
    settings.accounts?.name_of_account?.[isRemote ? 'quorrel' : 'pbx'] ?? {};
  const leaves = Object.entries(branch).filter(([, leaf]) => 'value' in Object(leaf));
  return Object.fromEntries(leaves.map(([name, leaf]) => [name, (leaf as { value: unknown }).value]));
}

/** All codecs, the administrator's choice first. */
export function codecOrder({ sip_use_basic_codecs: chosen }: Record<string, unknown>): string[] {
  const known = build.browser ? WEB_CODECS : NATIVE_CODECS;
  const names = String(chosen ?? '')
    .toLowerCase()
    .replace(/\s/g, '')
    .split(',');
  const first = names.filter((name) => known.includes(name));
  return [...first, ...known.filter((name) => !first.includes(name))];
}

/** The id by which registrars know this device again, also after a restart. */
export function instanceId(): string {
  const stored = SETTINGS.get('sipInstanceIdUuid');
  if (stored) return stored;
  const made = createRealUUID();
  SETTINGS.set('sipInstanceIdUuid', made);
  return made;
}

export function endpointName(): string {
  return SETTINGS.isACD() ? 'Vorlund-Single-Line-UC-Endpoint' : 'Vorlund-UC-Endpoint';
}

export function applicationId(): string {
  const { HM = '', OJ, ON, OX, OZ } = (kivo.platformData ?? {}) as Record<string, string | undefined>;
  const system = [OJ, ON, OX, OZ].filter((part) => part !== undefined).join('.');
  return `${endpointName()} (${build.clientName}/${build.appVersion}/${HM}/${system})`;
}

/** Finds the destination on which the softphone runs, and keeps its id. */
export function getSipPhoneId(destinationId?: number | string): number | string {
  const destination = PHONE.getSipPhoneDestination(destinationId);
  front.sipPhoneId = destination?.id && destination.id !== -1 ? destination.id : 0;
  if (!front.sipPhoneId) {
    const found = destination ? LOG.stringifyRedacted(destination) : 'destination not found.';
    LOG.e('PSP', `getSipPhoneId: destination ID not found! ${found}`);
  }
  return front.sipPhoneId;
}

export function hasValidConfiguration(): boolean {
  return Boolean(engine()?.hasValidConfiguration() && (front.sipPhoneId || getSipPhoneId()));
}

/** Takes the account from the settings. Answers whether the softphone can run with it. */
export function configure(force = false): boolean {
  LOG.i('PSP', `configure(${force})`);
  if (force) engine()?.rebuildConfiguration();
  prepareClaim();
  const isWanted = force || SETTINGS.get('general.use_softphone');
  const isValid = Boolean(isWanted) && hasValidConfiguration() && USER.isPspEnabled();
  if (isValid) engine()?.applyConfiguration?.();
  else LOG.i('PSP', 'Ignoring configure() as no valid configuration');
  if (isValid || force) broadcast({ type: messages.CONFIG_CHANGED_MESSAGE });
  return isValid;
}

/** Tells desktops' and browsers' stacks the emergency location in advance. Phones send it with each emergency call. */
export function updateRayBaumData(): void {
  if (!build.win10 && !build.osx && !isUsingWebPSP()) return;
  const location = locationReference() ?? '';
  const organisation = USER.account.heldOrdId ?? '';
  // Log only a hash: the reference is enough to look up the user's location.
  const shown = location && LOG.getPwLogHash(location);
  LOG.i('RayBaum', `updateRayBaumData() geolocation: ${shown}, orgId: ${organisation}`);
  if (isPSPActive()) engine()?.sendLocation(location, organisation);
}

/** A pseudo MAC address, by which the call server tells the user's softphones apart. */
export function getSoftphoneMac(): string {
  if (isUsingWebPSP()) return webMacAddress();
  if (isUsingLegacyPhone())
    return (globalThis as { webrtc_client_MAC_address?: string }).webrtc_client_MAC_address ?? '';
  return md5Of(kivo.app.deviceId ?? '').slice(0, 12);
}
