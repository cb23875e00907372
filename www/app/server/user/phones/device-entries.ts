import { LOG } from '../../../core/log.ts';
import { isKolbrekPbx, oneNumberServiceActive } from '../gates.ts';
import { deepCopy } from '../../../core/utils/records.ts';
import type { CtiDevice } from './cti-records.ts';
import type { Destination } from '../numbers/destination-record.ts';
import { labelDestinations } from '../softphone.ts';
import { deviceIndex, parseLabel } from './device-texts.ts';
import { held, user } from '../state.ts';

/** The first ids of the entries for devices and for remote extensions. The others follow in the call server's order. */
const FIRST_ID = 10;
const FIRST_REMOTE_ID = 30;

/**
 * Puts the call server's devices into the list of destinations, in place of the desk phones. Without any device,
 * the desk phones themselves are shown. Gives the devices as they are shown.
 */
export function showDevices(devices: readonly CtiDevice[]): CtiDevice[] {
  const { destinations } = user;
  if (!isKolbrekPbx() || !destinations) return held.devices ?? [];
  const usable = devices.filter(isOwnPhone);
  takeDeskPhones(destinations, oneNumberServiceActive() && usable.some(isSoftphone));
  if (!held.deskPhones.length) return held.devices ?? [];

  const shown = usable.length ? identify(usable) : held.deskPhones.map(asDevice);
  removeObsolete(destinations, usable.length ? shown : []);
  for (const device of shown) showDevice(destinations, device);
  labelDestinations(destinations);
  return shown;
}

/** Whether to show the device. The one-number service also lists softphones that are no devices of their own. */
function isOwnPhone(device: CtiDevice): boolean {
  return !oneNumberServiceActive() || !isSoftphone(device) || device.deviceId.includes('/');
}

function isSoftphone({ deviceType }: CtiDevice): boolean {
  return deviceType === 'SoftPhone';
}

/**
 * Takes the desk phones out of the list and remembers them. Softphones that are devices are remembered too, but
 * stay in the list.
 */
function takeDeskPhones(destinations: Destination[], withSoftphones: boolean): void {
  const taken = new Set(held.deskPhones.map(({ id }) => id));
  for (const destination of destinations.slice()) {
    const isDesk = destination.type === 'DeskPhone';
    const isReplaced = isDesk || (withSoftphones && destination.type === 'SoftPhone');
    if (!isReplaced || taken.has(destination.id)) continue;
    LOG.i(
      'User',
      'updateCtiDestinations() removed DeskPhone destination for replacement: ' +
        LOG.stringifyRedacted(destination),
    );
    held.deskPhones.push(destination);
    if (isDesk) destinations.splice(destinations.indexOf(destination), 1);
  }
  if (!withSoftphones) held.deskPhones = held.deskPhones.filter(({ type }) => type !== 'SoftPhone');
}

/** Gives each device its name, its number and the id of its entry. */
function identify(devices: readonly CtiDevice[]): CtiDevice[] {
  const hasRemoteList = Boolean(held.terminal.remoteExtensionList);
  let remoteId = FIRST_REMOTE_ID;
  return devices.map((device) => {
    const isRemote = device.deviceType === 'RemoteExtension';
    const [desk] = held.deskPhones;
    const number = parseLabel(device.label)?.number ?? desk!.number;
    const name = deviceName(device) ?? desk!.clDisplayLabel ?? '';
    const id = (isRemote ? remoteId++ : FIRST_ID) + deviceIndex(device.deviceId);
    LOG.d(
      'User',
      `updateCtiDestinations() +++ CtiDevice: label: ${device.label}, deviceId: ${device.deviceId}, bogus destination ID: ${id}`,
    );
    const identified = { ...device, id, number, displayLabel: name };
    if (!isRemote || !oneNumberServiceActive()) return identified;
    const displayLabel = hasRemoteList && number ? `${name} (${number})` : name;
    return { ...identified, label: name, displayLabel };
  });
}

/** The name that the user gave the device, or the one in its label. */
function deviceName({ label, deviceId, deviceType }: CtiDevice): string | undefined {
  const own = held.labels.find((record) => record.deviceId === deviceId)?.customLabel.trim();
  if (own && deviceType !== 'RemoteExtension') return own;
  const name = parseLabel(label)?.name;
  if (!name) {
    LOG.w('User', `updateCtiDestinations(): no name and number in the label "${label}"`);
    return undefined;
  }
  if (deviceType !== 'SoftPhone') return name;
  if (name.includes('Vorlund-UC-Endpoint (WebRTC')) return 'SoftPhone Web';
  const [, system] = /Vorlund-UC-Endpoint \(Zam_(.*?)\)?$/.exec(name) ?? [];
  if (!system) return name;
  return system.startsWith('OSX') ? 'SoftPhone macOS' : `SoftPhone ${system}`;
}

function asDevice({ id, type, label = '', clDisplayLabel = '', number = '' }: Destination): CtiDevice {
  const deviceType = oneNumberServiceActive() ? type : undefined;
  return { id, deviceType, number, deviceId: number, label: clDisplayLabel, displayLabel: label };
}

/**
 * Removes the entries of devices that are gone, and those of all remote extensions: their ids depend on their
 * order.
 */
function removeObsolete(destinations: Destination[], current: readonly CtiDevice[]): void {
  const ids = new Set(current.map(({ deviceId }) => deviceId));
  const oneNumber = oneNumberServiceActive();
  for (const destination of destinations.slice()) {
    const { clCtiId, type, deviceType } = destination;
    // Numbers that the user has defined have the id of the device by which they are called. They stay.
    if (!clCtiId || (oneNumber && type === 'Other')) continue;
    if (ids.has(clCtiId) && deviceType !== 'RemoteExtension') continue;
    LOG.d('User', `updateCtiDestinations() removing obsolete CTI device destination. deviceId: ${clCtiId}`);
    destinations.splice(destinations.indexOf(destination), 1);
  }
}

function showDevice(destinations: Destination[], device: CtiDevice): void {
  const template = templateFor(device);
  if (!template) return;
  const entry = entryFor(device, template);
  // The id alone is not enough: the server may have given the same one to a destination of its own.
  const known = destinations.find(({ id, type }) => type === 'ctiDevice' && id === entry.id);
  if (known) {
    const { clCtiId, label, clDisplayLabel } = entry;
    Object.assign(known, { clCtiId, label, clDisplayLabel });
    return;
  }
  destinations.push(entry);
  LOG.i('User', `updateCtiDestinations() added ctiDevice destination: ${LOG.stringifyRedacted(entry)}`);
}

function isOneNumbersRemote({ deviceType }: CtiDevice): boolean {
  return deviceType === 'RemoteExtension' && oneNumberServiceActive();
}

/** The destination in whose place the device is shown. */
function templateFor(device: CtiDevice): Destination | undefined {
  const { id, deviceId, deviceType, label, number, destinationNumber } = device;
  if (isOneNumbersRemote(device)) {
    return { id: id!, clCtiId: deviceId, label, dialableFrom: true, number, destinationNumber };
  }
  const oneNumber = oneNumberServiceActive();
  return held.deskPhones.find((desk) => desk.number === number && (!oneNumber || desk.type === deviceType));
}

function entryFor(device: CtiDevice, template: Destination): Destination {
  const clDisplayLabel = device.displayLabel || template.label;
  return {
    ...deepCopy(template),
    id: device.id!,
    type: 'ctiDevice',
    deviceType: device.deviceType || 'ctiDevice',
    label: isOneNumbersRemote(device) ? template.label : clDisplayLabel,
    clDisplayLabel,
    clCtiId: device.deviceId,
    clDestId: template.id,
    clDestLabel: template.label,
  };
}
