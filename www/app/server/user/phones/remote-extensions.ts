import { roof } from '../../../core/roof.ts';
import { LOG } from '../../../core/log.ts';
import { editDestinations } from '../../settings/destinations.ts';
import type { CtiDevice } from './cti-records.ts';
import { isSameId, type Destination } from '../numbers/destination-record.ts';
import { bareNumber, parseLabel } from './device-texts.ts';
import { held, user } from '../state.ts';

// Remote extensions are numbers outside the call server from which the user calls as from the desk. One device
// stands for all of them; the user may have some among their own numbers already.

export function isRemoteDevice({ label }: CtiDevice): boolean {
  return label.startsWith('RemoteExtension') || label.startsWith('Sip-remotePhone');
}

export function parseRemoteExtCTIDevice(): CtiDevice | undefined {
  const device = held.remoteDevice;
  if (device) device.number = parseLabel(device.label)?.number;
  return device;
}

/** Replaces the one device that stands for all remote extensions by a device for each. */
export function splitRemoteDevice(devices: CtiDevice[]): CtiDevice[] {
  const remote = parseRemoteExtCTIDevice();
  if (!remote) turnOffRemoteExtensions();
  const numbers = held.terminal.remoteExtensionList;
  if (!remote || !numbers?.length) return devices;

  const usersOwn = markOwnNumbers(remote, numbers);
  const added = numbers
    .filter((number) => !usersOwn.has(number))
    .map((number, position) => ({
      label: `RemoteExt ${position + 1} (${number})`,
      deviceType: 'RemoteExtension',
      deviceId: remote.deviceId,
      destinationNumber: remote.number,
    }));
  return [...devices.filter(({ deviceId }) => deviceId !== remote.deviceId), ...added];
}

/**
 * Marks those of the user's own numbers that are remote extensions, or to which calls are forwarded. Gives the
 * remote extensions among them.
 */
function markOwnNumbers(remote: CtiDevice, numbers: readonly string[]): Set<string> {
  const statuses = roof.STATUS.getStatuses();
  const selected = new Set(statuses.map(({ selectedRemoteExtension }) => selectedRemoteExtension));
  const forwards = statuses.flatMap(({ forwardList }) => forwardList?.forward ?? []);
  const found = new Set<string>();
  for (const destination of user.destinations ?? []) {
    if (destination.type !== 'Other') continue;
    if (destination.remoteExtension) {
      const forms = formsOf(destination);
      const number = numbers.find((each) => forms.includes(each));
      if (number) found.add(number);
      else Object.assign(destination, { deviceType: '', dialableFrom: false });
      Object.assign(destination, { clCtiId: remote.deviceId, destinationNumber: remote.number });
      const isSelected =
        forms.some((form) => selected.has(form)) || forms.includes(held.terminal.selectedRemoteExtension);
      if (isSelected) Object.assign(destination, { deviceType: 'RemoteExtension', dialableFrom: true });
    } else if (forwards.some((forward) => isSameId(forward.destinationId, destination.id))) {
      destination.deviceType = 'ForwardType';
    }
  }
  return found;
}

/** The forms in which the call server may write the number. */
function formsOf({ number, convertedNumber }: Destination): string[] {
  return [convertedNumber ?? '', bareNumber(number)].filter(Boolean);
}

/** Tells the server that the user's numbers are no remote extensions any more, as there is no device behind them. */
export function turnOffRemoteExtensions(): void {
  for (const destination of user.destinations ?? []) {
    if (!destination.remoteExtension) continue;
    Object.assign(destination, { remoteExtension: false, removeRE: true });
    editDestinations([destination])?.then(
      () =>
        LOG.d(
          'model',
          `Remote Extension property of user-defined destination is turned off. ${destination.id}`,
        ),
      () => LOG.d('model', 'Destination has not been updated.'),
    );
  }
}
