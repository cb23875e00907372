import { build } from '../../core/build.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { get as getSetting } from '../../core/settings/lookup.ts';
import { slots } from '../../core/slots.ts';
import { within } from '../../core/utils/waiting.ts';
import { CALLTHROUGH_HANDLER } from './callthrough.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { isCallthroughDestination } from '../../server/user/numbers/callthrough.ts';
import { isSameId, isSipPhone, type Destination } from '../../server/user/numbers/destination-record.ts';
import { isKolbrekPbx, oneNumberServiceActive } from '../../server/user/gates.ts';
import { USER } from '../../server/user/index.ts';
import { NO_ZAM, PROMPT, TAG, type Dialable } from './constants.ts';

// The phones from which the user may call.

/** Timeout for fetching the devices, in ms. The last known ones are the fallback. */
const DEVICES_WAIT = 2000;

let lastList: readonly Dialable[] = [];

function entry(id: number, label: string): Dialable {
  return { id, label, clDisplayLabel: label, dialableFrom: true };
}

export function getDestinationList(
  destinations: readonly Destination[],
  addNative = false,
  addPrompt = false,
): Dialable[] {
  dropForbiddenCallthrough();
  // Calling through needs the phone's own dialler.
  const callsThrough = addNative || SETTINGS.getAdminSettings().enableCallThrough;
  const needsDialler = (each: Destination) =>
    (each.type === 'EHDU' || each.type === 'ctiDevice') && isCallthroughDestination(each);
  const list = destinations.filter((each) => each.dialableFrom && (callsThrough || !needsDialler(each)));
  if (addNative) list.unshift(entry(NO_ZAM, Locale.S.NoZam));
  if (addPrompt && list.length > 1) list.unshift(entry(PROMPT, Locale.S.Prompt));
  return list;
}

function dropForbiddenCallthrough(): void {
  if (!getSetting('selectedCallthrough.number') || USER.isCallthroughEnabled()) return;
  LOG.i(TAG, 'Callthrough no longer enabled, resetting numbers');
  CALLTHROUGH_HANDLER.updateCallthroughNumber('', '', '', '');
  CALLTHROUGH_HANDLER.resetCallthroughNumberUpdate();
}

/** The phones from which the user may call. When the destinations can't be fetched, the last known ones stand. */
export async function getDialableFrom(
  wantNative = false,
  addPrompt = false,
  keepSoftphoneDevices = false,
): Promise<Dialable[]> {
  const [hasNative, destinations] = await Promise.all([
    build.ios || (wantNative && slots.PLATFORM_PLUGIN?.nativeCallAvailable()),
    USER.getDestinations().catch(() => USER.destinations ?? []),
  ]);
  let list = getDestinationList(destinations, Boolean(hasNative));
  if (isKolbrekPbx()) {
    const devices = within(DEVICES_WAIT, USER.getCtiDevices());
    await devices.catch(() => LOG.w(TAG, 'getDialableFrom() got no CTI devices'));
  }
  if (addPrompt) list.unshift(entry(PROMPT, Locale.S.Prompt));
  if (oneNumberServiceActive() && !keepSoftphoneDevices)
    list = list.filter((each) => !isSoftphoneDevice(each));
  LOG.d(TAG, () => `getDialableFrom() ${LOG.stringifyRedacted(list)}`);
  lastList = list;
  return [...list];
}

function isSoftphoneDevice({ type, destTypes }: Dialable): boolean {
  const attributes = destTypes?.attribute ?? [];
  return type === 'ctiDevice' && (attributes.includes('sip') || attributes.includes('softphone'));
}

/** The kind of a phone, as it stood in the last list. */
export function typeOfDialable(id: unknown): string {
  return String(lastList.find((each) => isSameId(each.id, id))?.type);
}

export function isCallUsingAvail(): boolean {
  return getDestinationList(USER.destinations ?? [], true).length > 0;
}

/** The destination on which the softphone runs, or else could run. */
export function getSipPhoneDestination(id?: number | string): Destination | undefined {
  const active = USER.getActiveSipPhoneDest();
  const possible = (USER.destinations ?? []).filter(({ clHasSoftphone }) => clHasSoftphone);
  return active ?? possible.find((each) => isSameId(each.id, id)) ?? possible[0];
}

/** Whether this client's softphone places the calls from this phone, as soon as it is ready. */
export function isSoftphoneHere(phone: Dialable): boolean {
  const own = USER.getActiveSipPhoneDest();
  return isSipPhone(phone) && (!own || isSameId(own.id, phone.id));
}

export function findDestination(id: unknown): Destination | undefined {
  return USER.destinations?.find((each) => isSameId(each.id, id));
}

export function getDeviceLabel(id: unknown): string {
  return id === PROMPT ? Locale.S.Prompt : (findDestination(id)?.clDisplayLabel ?? '');
}

/** The label of a phone; empty if it can't be used. */
export function getDeviceName(id: unknown): string {
  const destination = findDestination(id);
  const isRemote = destination?.deviceType === 'RemoteExtension' || destination?.type === 'Other';
  return isRemote && isUnselectedRemote(destination) ? '' : getDeviceLabel(id);
}

/** Of the one-number service's remote extensions only one is in use at a time. */
export function isUnselectedRemote({ number, convertedNumber }: Destination): boolean {
  const { remoteExtensionList, selectedRemoteExtension } = USER.fetchTerminalData();
  if (!oneNumberServiceActive() || !remoteExtensionList) return false;
  return number !== selectedRemoteExtension && convertedNumber !== selectedRemoteExtension;
}
