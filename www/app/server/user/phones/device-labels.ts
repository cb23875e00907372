import { LOG } from '../../../core/log.ts';
import { checkHasResultMember } from '../../errors.ts';
import { SERVICES } from '../../services/index.ts';
import type { CtiDevice, CtiDeviceLabel } from './cti-records.ts';
import { baseKey, parseLabel, withName } from './device-texts.ts';
import { held } from '../state.ts';

// The user's names for devices. The server files them under the number of the desk phone.

export function fetchCtiDeviceLabels(): CtiDeviceLabel[] {
  return held.labels;
}

export async function loadLabels(number: string): Promise<void> {
  const reply = await SERVICES.getCtiDeviceLabels(number);
  held.labels = checkHasResultMember<CtiDeviceLabel[]>(reply, 'ctidevicesinfo');
  if (!held.labels.length) LOG.d('CTI DEVICES LABELS', 'No CTI devices labels found');
  for (const { customLabel, deviceId } of held.labels) {
    LOG.d('CTI DEVICES LABELS', ` - label: ${customLabel}, deviceId: ${deviceId}`);
  }
}

/** A device that the call server has made anew, under another id, keeps its name. */
export function moveLabels(devices: readonly CtiDevice[], number: string): void {
  const ids = new Set(devices.map(({ deviceId }) => deviceId));
  for (const label of held.labels) {
    // As long as the old device is there, another of its kind is no successor: names would change to and fro.
    const device = ids.has(label.deviceId) ? undefined : devices.find((each) => isSuccessor(each, label));
    if (!device) continue;
    LOG.d('User', `newDevice details: ${JSON.stringify(device)}`);
    removeLabel(label, number);
    if (held.labels.some((other) => names(other, device))) continue;
    LOG.d('User', 'correct device Label found');
    const moved = { ...label, deviceId: device.deviceId };
    held.labels.push(moved);
    SERVICES.setCtiDeviceLabel({ ...moved, number }).then(
      () => LOG.d('editMyNumbers', `Number updated successfully: ${device.deviceId}`),
      () => {},
    );
  }
}

function isSuccessor({ deviceId, deviceType, label }: CtiDevice, old: CtiDeviceLabel): boolean {
  if (deviceType !== 'RemoteExtension') {
    const key = baseKey(deviceId);
    return key !== undefined && key === baseKey(old.deviceId);
  }
  const { name, number } = parseLabel(label) ?? {};
  return Boolean(name) && [old.oldLabel, old.customLabel].includes(name) && number === old.remoteExtension;
}

/** Remote extensions share their device's id: the number tells them apart. */
function names({ deviceId, remoteExtension }: CtiDeviceLabel, device: CtiDevice): boolean {
  if (deviceId !== device.deviceId) return false;
  return device.deviceType !== 'RemoteExtension' || remoteExtension === parseLabel(device.label)?.number;
}

/** The devices under the names that the user gave them. From now on those names are known. */
export function applyLabels(labels: readonly CtiDeviceLabel[], devices: readonly CtiDevice[]): CtiDevice[] {
  return devices.map((device) => {
    const label = labels.find((each) => names(each, device));
    if (!label) return { ...device };
    const known = held.labels.find((each) => names(each, device));
    if (known) known.customLabel = label.customLabel;
    else held.labels.push({ ...label });
    return { ...device, label: withName(device.label, label.customLabel) };
  });
}

export function deleteCtiDeviceLabel(deviceId: string, number: string): void {
  const label = held.labels.find((each) => each.deviceId === deviceId);
  if (label) removeLabel(label, number);
}

export function removeLabel(label: CtiDeviceLabel, number: string): void {
  const { customLabel, deviceId, remoteExtension, oldLabel } = label;
  held.labels = held.labels.filter((each) => each !== label);
  SERVICES.deleteCtiDeviceLabel({ number, customLabel, deviceId, remoteExtension, oldLabel }).then(
    () =>
      LOG.d(
        'usermodel',
        `Successfully deleted cti device - number: ${number}, label: ${customLabel}, deviceId: ${deviceId}`,
      ),
    () => LOG.d('usermodel', "Unable to delete cti device's label"),
  );
}
