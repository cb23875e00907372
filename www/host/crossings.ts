import type { GeofenceEntry } from '../app/presence/places/geofences.ts';

export interface Fix {
  latitude: number;
  longitude: number;
  /** In metres. */
  accuracy?: number;
}

/** In metres. */
const EARTH_RADIUS = 6_371_000;
/** How far a position may wander while the device lies still, in metres. */
const JITTER = 30;

const radians = (degrees: number): number => (degrees * Math.PI) / 180;

/** The distance in metres. */
function distance(from: Fix, to: Fix): number {
  const north = Math.sin(radians(to.latitude - from.latitude) / 2) ** 2;
  const east = Math.sin(radians(to.longitude - from.longitude) / 2) ** 2;
  const chord = north + east * Math.cos(radians(from.latitude)) * Math.cos(radians(to.latitude));
  return 2 * EARTH_RADIUS * Math.asin(Math.sqrt(chord));
}

/** Remembers inside which fences the device is. */
export class Crossings {
  private fences: readonly GeofenceEntry[] = [];
  /** Whether the device is inside, by the fence's circle: a fence that has moved counts as a new one. */
  private inside = new Map<string, boolean>();
  private last: Fix | undefined;

  setFences(fences: readonly GeofenceEntry[]): void {
    this.fences = fences;
    if (fences.length === 0) this.last = undefined;
    // The last position decides on which side of the new fences the device is. One that lies still reports no other.
    if (this.last) this.moveTo(this.last);
    else this.inside.clear();
  }

  /**
   * The status that the move leads to, if any. Arriving counts more than leaving. The first position counts as
   * neither.
   */
  moveTo(fix: Fix): number | undefined {
    if (!Number.isFinite(fix.latitude) || !Number.isFinite(fix.longitude)) return undefined;
    const before = this.inside;
    let [entered, left] = [0, 0];
    this.last = fix;
    this.inside = new Map();
    for (const fence of this.fences) {
      const circle = [fence.id, fence.latitude, fence.longitude, fence.radius].join();
      const was = before.get(circle);
      const is = distance(fix, fence) <= fence.radius + (was ? Math.max(JITTER, fix.accuracy ?? 0) : 0);
      this.inside.set(circle, is);
      if (was === false && is) entered = fence.enter || entered;
      if (was && !is) left = fence.leave || left;
    }
    return entered || left || undefined;
  }
}
