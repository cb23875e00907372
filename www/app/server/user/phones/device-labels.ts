import { LOG } from '../../../core/log.ts';
import { asList, withTexts } from '../../../core/utils/records.ts';
import { checkHasResult } from '../../errors.ts';
import { SERVICES } from '../../services/index.ts';
import type { CtiDevice, CtiDeviceLabel } from './cti-records.ts';
import { baseKey, parseLabel, withName } from './device-texts.ts';
import { held } from '../state.ts';

// The names that the user has given devices. The server stores them under the number of the desk phone.

export function fetchCtiDeviceLabels(): CtiDeviceLabel[] {
  return held.labels;
}

export async function loadLabels(number: string): Promise<void> {
  const reply = await SERVICES.getCtiDeviceLabels(number);
  // Servers omit an empty list.
  const labels = asList(checkHasResult<{ ctidevicesinfo?: CtiDeviceLabel[] }>(reply).ctidevicesinfo);
  held.labels = labels.map((label) =>
    withTexts(label, 'customLabel', 'deviceId', 'oldLabel', 'remoteExtension'),
  );
  if (!held.labels.length) LOG.d('CTI DEVICES LABELS', 'No CTI devices labels found');
  for (const { customLabel, deviceId } of held.labels) {
    LOG.d('CTI DEVICES LABELS', ` - label: ${customLabel}, deviceId: ${deviceId}`);
  }
}

/** Moves names to the new devices where the call server has created a device again, under another id. */
export function moveLabels(devices: readonly CtiDevice[], number: string): void {
  const ids = new Set(devices.map(({ deviceId }) => deviceId));
  for (const label of held.labels) {
    // Only if the old device is gone: otherwise two devices of a kind would keep taking the name from each other.
    const device = ids.has(label.deviceId) ? undefined : devices.find((each) => isSuccessor(each, label));
    if (!device) continue;
    LOG.d('User', `newDevice details: ${JSON.stringify(device)}`);
    if (held.labels.some((other) => names(other, device))) {
      removeLabel(label, number);
      continue;
    }
    LOG.d('User', 'correct device Label found');
    const moved = { ...label, deviceId: device.deviceId };
    held.labels = held.labels.map((each) => (each === label ? moved : each));
    // The old one goes only now: if the new one can't be stored, the next list still has the name.
    SERVICES.setCtiDeviceLabel({ ...moved, number }).then(
      () => removeLabel(label, number),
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

/** Whether the label belongs to the device. Remote extensions have the same device id, so their number decides. */
function names({ deviceId, remoteExtension }: CtiDeviceLabel, device: CtiDevice): boolean {
  if (deviceId !== device.deviceId) return false;
  return device.deviceType !== 'RemoteExtension' || remoteExtension === parseLabel(device.label)?.number;
}

/** Gives the devices with the names that the user gave them, and remembers those names. */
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
