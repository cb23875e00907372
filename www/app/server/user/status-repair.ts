import { roof } from '../../core/roof.ts';
import type { DynamicStatus } from '../../presence/status/record.ts';
import { LOG } from '../../core/log.ts';
import type { CtiDevice, CtiDeviceLabel } from './phones/cti-records.ts';
import { isSameId, type Destination } from './numbers/destination-record.ts';
import { bareNumber, baseKey } from './phones/device-texts.ts';
import { held, user } from './state.ts';

/** What statuses are compared with. */
export interface KnownDevices {
  /** The devices as they are shown. */
  devices: readonly CtiDevice[];
  /** The remote extensions among the user's own numbers. */
  ownNumbers: readonly Destination[];
  labels: readonly CtiDeviceLabel[];
  multiplicity: boolean;
}

/**
 * Adapts the statuses to changed devices. A status names its device by id and label, but devices get new names, and the
 * call server recreates them under other ids. Each saved status causes a notification that leads back here, so a
 * repaired status must not be saved again.
 */
export function repairStatuses(devices: readonly CtiDevice[]): void {
  const ownNumbers = (user.destinations ?? []).filter(({ remoteExtension }) => remoteExtension);
  const known = { devices, ownNumbers, labels: held.labels, multiplicity: held.csta.multiplicity };
  const current = roof.STATUS.getCurrentStatus();
  for (const status of roof.STATUS.getStatuses()) {
    const isMisled = isSameId(status.id, current?.id) && ringsElsewhere(status, devices);
    const changes = repair(status, known) ?? (isMisled && deselected(known));
    if (!changes) continue;
    Object.assign(status, changes);
    roof.STATUS.updateStatus(status).then(
      () => LOG.d('User', 'status re-saved successfully'),
      () => {},
    );
  }
}

/** The status, its device and the ringing one when a status was last saved again. Once for each is enough. */
let toldAgain = '';

/** Whether the call server rings another device than the current status says. Saving the status again corrects that. */
function ringsElsewhere(
  { id, unconditionalCtiDeviceId: wanted }: DynamicStatus,
  devices: readonly CtiDevice[],
) {
  const { activeDevice } = held.terminal;
  const isWrong =
    activeDevice && activeDevice !== wanted && devices.some(({ deviceId }) => deviceId === wanted);
  const situation = isWrong ? `${id} ${wanted} ${activeDevice}` : '';
  const isNew = situation !== toldAgain;
  toldAgain = situation;
  if (!isWrong || !isNew) return false;
  LOG.d('User', 're-save the status as the alerting device is misconfigured');
  return true;
}

/** The necessary changes of a status; undefined when it fits the devices. */
export function repair(status: DynamicStatus, known: KnownDevices): Partial<DynamicStatus> | undefined {
  const moved = followDevice(status, known);
  const renamed = followName({ ...status, ...moved }, known);
  return moved || renamed ? { ...moved, ...renamed } : undefined;
}

/** Finds the device that has taken the place of the status's own, if that is gone. */
function followDevice(status: DynamicStatus, known: KnownDevices): Partial<DynamicStatus> | undefined {
  const { unconditionalCtiDeviceId: gone, logOffDeviceLabel: label } = status;
  const { devices, ownNumbers, labels } = known;
  const isThere = (id: string) =>
    devices.some(({ deviceId }) => deviceId === id) || ownNumbers.some(({ clCtiId }) => clCtiId === id);
  if (!gone || gone.includes('ALL') || isThere(gone)) return undefined;
  const to = (unconditionalCtiDeviceId: string, logOffDeviceLabel?: string) => ({
    unconditionalCtiDeviceId,
    logOffDeviceLabel,
    ...deselected(known),
  });

  const key = baseKey(gone);
  const device = devices.find(
    (each) => baseKey(each.deviceId) === key && (key !== undefined || (label && each.label === label)),
  );
  if (key !== undefined) return device && to(device.deviceId, device.displayLabel);
  const number = ownNumbers.find((each) => each.clCtiId && isSelected(each, status));
  if (device || number) return to(device?.deviceId ?? number!.clCtiId!, number?.label ?? label);
  const named = labels.find(
    ({ oldLabel, customLabel, deviceId }) =>
      label && [oldLabel, customLabel].includes(label) && isThere(deviceId),
  );
  return named && to(named.deviceId, named.customLabel);
}

/** Gives the status the present name of its device. */
function followName(status: DynamicStatus, known: KnownDevices): Partial<DynamicStatus> | undefined {
  const { unconditionalCtiDeviceId: id, logOffDeviceLabel: label, userDefinedRE } = status;
  const own =
    userDefinedRE && known.ownNumbers.find((each) => each.clCtiId === id && isSelected(each, status));
  if (own) return own.label === label ? undefined : { logOffDeviceLabel: own.label };

  const extension = known.multiplicity ? status.selectedRemoteExtension : status.destinationNumber;
  const device = known.devices.find(
    ({ deviceId, deviceType, number }) =>
      deviceId === id && (deviceType !== 'RemoteExtension' || (!userDefinedRE && number === extension)),
  );
  const name = device?.deviceType === 'RemoteExtension' ? device.label : device?.displayLabel;
  if (!label || !name || name === label) return undefined;
  return { logOffDeviceLabel: name, ...deselected(known) };
}

function isSelected({ number, convertedNumber }: Destination, { selectedRemoteExtension }: DynamicStatus) {
  const forms = [bareNumber(number), bareNumber(convertedNumber)];
  return Boolean(selectedRemoteExtension) && forms.includes(selectedRemoteExtension!);
}

/** Clears the remote extension of a status that now rings another device, unless several may be in use. */
function deselected({ multiplicity }: KnownDevices): Partial<DynamicStatus> {
  return multiplicity ? {} : { selectedRemoteExtension: undefined };
}
