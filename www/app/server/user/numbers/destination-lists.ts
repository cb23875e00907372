import { isKolbrekPbx, oneNumberServiceActive } from '../gates.ts';
import { isSameId, type Destination } from './destination-record.ts';
import { held, user } from '../state.ts';

/** The destinations as the server has them, without the devices that stand for some. */
export function getSrcDestinations(): Destination[] {
  const destinations = user.destinations ?? [];
  if (!isKolbrekPbx()) return destinations;
  const all = [...destinations.filter(({ clDestId }) => !clDestId), ...held.deskPhones];
  return oneNumberServiceActive() ? all.filter(({ type }) => type !== 'SoftPhone') : all;
}

/** The destination with this id; undefined when several have it. */
export function getSrcDestination(id: number | string): Destination | undefined {
  const found = getSrcDestinations().filter((destination) => isSameId(destination.id, id));
  return found.length === 1 ? found[0] : undefined;
}

function isGroupMember({ destTypes }: Destination): boolean {
  return destTypes?.attribute?.includes('mdug') ?? false;
}

/** Whether the destination belongs to a group of devices that ring together. */
export function isDestinationMDUG(id: number | string): boolean {
  return (user.destinations ?? []).some((each) => isSameId(each.id, id) && isGroupMember(each));
}

export function accountHasMDUG(): boolean {
  return (user.destinations ?? []).some(isGroupMember);
}

export function getDestinationsWithoutMDUG(): Destination[] {
  const hasOneNumber = oneNumberServiceActive();
  return (user.destinations ?? []).filter((destination) => {
    const { type, deviceType, remoteExtension } = destination;
    if (type === 'ctiDevice' || isGroupMember(destination)) return false;
    if (!hasOneNumber) return true;
    const isRemote = deviceType === 'RemoteExtension' || (remoteExtension && held.remoteDevice);
    return type !== 'SoftPhone' && !isRemote;
  });
}

/** The fields by which destinations and a chooser's entries are sorted. */
export interface Sortable {
  type?: string;
  deviceType?: string;
  remoteExtension?: boolean;
  nameWithoutLabel?: string;
  label?: string;
  name?: string;
}

const KINDS = ['DeskPhone', 'Other', 'RemoteExtension', 'SoftPhone'];

/**
 * Sorts by kind, then the server's own phones before devices, then by name. Entries without a known kind or a
 * name come first.
 */
export function sortDestinations(entries: Sortable[]): void {
  entries.sort(
    (a, b) =>
      KINDS.indexOf(kindOf(a)) - KINDS.indexOf(kindOf(b)) ||
      Number(isPhone(b)) - Number(isPhone(a)) ||
      compareNames(a, b),
  );
}

function kindOf({ type = '', deviceType = '', remoteExtension }: Sortable): string {
  if (type === 'ctiDevice') return deviceType;
  return type === 'Other' && remoteExtension ? 'RemoteExtension' : type;
}

function isPhone({ type }: Sortable): boolean {
  return type === 'SoftPhone' || type === 'DeskPhone';
}

function compareNames(a: Sortable, b: Sortable): number {
  const [left, right] = [nameOf(a), nameOf(b)];
  const areCounted =
    kindOf(a) === 'RemoteExtension' && [left, right].every((name) => name.startsWith('RemoteExt'));
  // By length first, so that "RemoteExt 9" stands before "RemoteExt 10".
  return (areCounted && left.length - right.length) || left.localeCompare(right);
}

function nameOf({ nameWithoutLabel, label, name }: Sortable): string {
  return nameWithoutLabel || label || name || '';
}
