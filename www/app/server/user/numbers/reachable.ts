import { roof } from '../../../core/roof.ts';
import { build } from '../../../core/build.ts';
import { isKolbrekPbx } from '../gates.ts';
import { isSameId, type Destination } from './destination-record.ts';
import { isTelephonyPresenceEnabled } from '../rights.ts';
import { user } from '../state.ts';

/**
 * Marks the destinations that the call server reports as online, and gives them. Without reports, all count as
 * online.
 */
export function getOnlineDestinations(): Destination[] {
  const destinations = user.destinations ?? [];
  const reported = isTelephonyPresenceEnabled();
  for (const destination of destinations) destination.clIsOnline = !reported || isOnline(destination);
  return destinations.filter(({ clIsOnline }) => clIsOnline);
}

function isOnline({ type, number, prgDN }: Destination): boolean {
  const reports = user.presence?.notification?.devices?.deviceStatus ?? [];
  const report = reports.find(
    (device) => device.number === number || (type === 'EHDU' && device.number === prgDN),
  );
  if (!report) return false;
  const isAlwaysOnline = build.browser && user.account.pbxType === 'KOLBREK_Q8820';
  return isAlwaysOnline || (report.status ?? '').split(',').includes('online');
}

/** Marks the destinations that ring in the current status, and gives them in the status's order. */
export function getInboundDestinations(): Destination[] {
  const ringing = roof.STATUS.getCurrentStatus()?.destinationIds?.destinationId ?? [];
  const placed: Destination[] = [];
  const others: Destination[] = [];
  for (const destination of user.destinations ?? []) {
    const place = placeOf(destination, ringing);
    destination.clIsInboundActive = place >= 0 || Boolean(isKolbrekPbx() && destination.dialableFrom);
    if (!destination.clIsInboundActive) continue;
    if (place < 0 || placed[place]) others.push(destination);
    else placed[place] = destination;
  }
  // A status may also name destinations that don't exist: their places are left out.
  return [...placed.filter(Boolean), ...others];
}

function placeOf({ id, clDestId }: Destination, ids: readonly unknown[]): number {
  const own = ids.findIndex((other) => isSameId(other, id));
  return own >= 0 ? own : ids.findIndex((other) => isSameId(other, clDestId));
}
