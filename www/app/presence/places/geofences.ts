/** Ids up to this one are the user's own; the server's lie above it. */
export const PERSONAL_ID_LIMIT = 10_000;

/** A place whose entry and exit switch the user's status. */
export interface StatusLocation {
  id: number;
  name: string;
  /** In degrees; the company's in millionths of one. */
  latitude: number;
  longitude: number;
  /** In metres, unless the units say "FEET". */
  radius?: number;
  units?: string;
  enable?: boolean;
  /** Ids of statuses; 0 changes nothing. */
  entryStatus?: number;
  exitStatus?: number;
}

/** In degrees. */
export interface Position {
  lat: number;
  lng: number;
}

/** A place as the device watches it: in degrees and metres. */
export interface GeofenceEntry {
  name: string;
  id: number;
  corp: boolean;
  latitude: number;
  longitude: number;
  radius: number;
  enter: number;
  leave: number;
}

/** In metres. */
const USUAL_RADIUS = 250;
const FOOT = 0.3048;

export const isCorporate = ({ id }: { id: number }): boolean => id > PERSONAL_ID_LIMIT;

export const usableRadius = (radius: unknown): number =>
  typeof radius === 'number' && radius >= 1 ? radius : USUAL_RADIUS;

export function isPosition(value: unknown): value is Position {
  const { lat, lng } = Object(value) as Position;
  return Number.isFinite(lat) && Number.isFinite(lng) && Math.abs(lat) <= 90 && Math.abs(lng) <= 180;
}

export function positionOf(location: StatusLocation): Position {
  const unit = isCorporate(location) ? 1e6 : 1;
  return { lat: location.latitude / unit, lng: location.longitude / unit };
}

/** Makes geofences of the places that are switched on and lie somewhere. */
export function toGeofences(locations: readonly StatusLocation[]): GeofenceEntry[] {
  return locations.filter((each) => each.enable && isPosition(positionOf(each))).map(toGeofence);
}

function toGeofence(location: StatusLocation): GeofenceEntry {
  const { name, id, radius, units, entryStatus = 0, exitStatus = 0 } = location;
  const { lat, lng } = positionOf(location);
  return {
    name,
    id,
    corp: isCorporate(location),
    latitude: lat,
    longitude: lng,
    radius: usableRadius(Number(radius) * (units === 'FEET' ? FOOT : 1)),
    enter: entryStatus,
    leave: exitStatus,
  };
}
