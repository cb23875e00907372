import { build } from '../../../core/build.ts';
import { LOG } from '../../../core/log.ts';
import { textAt } from '../../../core/settings/lookup.ts';
import { SETTINGS } from '../../../server/settings/index.ts';
import type { Destination } from '../../../server/user/numbers/destination-record.ts';
import { oneNumberServiceActive } from '../../../server/user/gates.ts';
import { USER } from '../../../server/user/index.ts';
import { PSP } from '../../../softphone/index.ts';
import { CALLS } from '../../index.ts';
import type { CallV2 } from '../../model/call.ts';
import { TAG } from '../constants.ts';

/** With one number for all phones, the phone that the user has chosen to ring, or "ALL". Otherwise empty. */
export function activeDevice(): string {
  return oneNumberServiceActive() ? (USER.fetchTerminalData().activeDevice ?? '') : '';
}

const isOwnSoftphone = (device: string) => device.includes(PSP.getSoftphoneMac());

/** Where the call rings or runs, in a word. */
export function destLabelOf(call: CallV2): string {
  const destinations = call.getActiveDestinations();
  const one = destinations.length === 1 ? destinations[0] : chosenDestination(destinations);
  return one ? (one.label ?? '') : `${destinations.length} destinations`;
}

function chosenDestination(destinations: readonly Destination[]): Destination | undefined {
  const device = activeDevice();
  if (!device) return undefined;
  const ringing = destinations.find(({ clCtiId }) => clCtiId === device);
  if (ringing && !isOwnSoftphone(device)) return ringing;
  if (device === 'ALL' || device.includes('/')) return undefined;
  const { selectedRemoteExtension } = USER.fetchTerminalData();
  const { numberConversion } = USER.getCstaStatus();
  return USER.getDestinationList()?.find(
    ({ deviceType, clCtiId, number, convertedNumber }) =>
      deviceType === 'RemoteExtension' &&
      clCtiId === device &&
      ((numberConversion && convertedNumber) || number) === selectedRemoteExtension,
  );
}

/** The phones on which the app can answer a ringing call. */
export function answerDestsOf(call: CallV2): Destination[] {
  const ringing = call.getDestinations();
  const answerable = ringing.filter((destination) => isAnswerable(call, destination));
  if (answerable.length > 0 || !call.pspCall) return answerable;
  LOG.w(TAG, 'answerDestsOf() the softphone rings, but none of the destinations can answer');
  const own = build.browser ? undefined : ringing.find(isOwnSipAccount);
  return own ? [own] : [];
}

function isAnswerable(call: CallV2, destination: Destination): boolean {
  const device = activeDevice();
  const ringsEverywhere = !device || device.includes('ALL');
  if (!isDeskPhone(destination)) {
    // One that has lost its connection, and with that the call, still rings for the server. One that is woken by the
    // call has it once it has registered.
    const isComing = PSP.isPSPReady() || PSP.getStackState() === PSP.PSP_RegisteringSlot;
    const mayRingHere = Boolean(call.pspCall) || isComing;
    const isOwn = destination === USER.activeSipPhoneDest && mayRingHere;
    return isOwn && (ringsEverywhere || isOwnSoftphone(device));
  }
  return (ringsEverywhere || device === destination.clCtiId) && CALLS.isAnswerAllowed(call, { destination });
}

/** Whether the server can make this phone pick up. */
function isDeskPhone({ destTypes }: Destination): boolean {
  const attributes = destTypes?.attribute ?? [];
  if (attributes.includes('sip') && USER.account.pbxType !== 'KOLBREK_Q8820') return false;
  return attributes.includes('deskphone') || attributes.includes('hotdesk');
}

function isOwnSipAccount({ clHasSoftphone, zrgSipUserName, sipUserName }: Destination): boolean {
  const isByGateway = clHasSoftphone && SETTINGS.get('general.use_quorrel');
  const name = textAt(`accounts.name_of_account.${isByGateway ? 'quorrel' : 'pbx'}.sip_user_name`);
  return Boolean(name) && name === (isByGateway ? zrgSipUserName : sipUserName);
}
