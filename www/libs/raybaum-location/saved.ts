import { uniqBy } from 'es-toolkit';
import { log } from './log.ts';
import { storageKeys } from './model/constants.ts';
import { messageOf, recordOf, textsOf } from './model/outside.ts';
import { addressText, countryCode, type EmergencyLocation } from './model/records.ts';

/** The locations that this machine stores for a user: those that a provider has given, and the virtual desktop's. */
export class LocalStorageService {
  #userId: string;
  #keyMember: 'locationName' | 'emergencyLocationId' | undefined;

  /**
   * `keyMember` is the member by which locations are stored. Without it none are, as that provider has an address
   * book.
   */
  constructor(userId: string, keyMember?: 'locationName' | 'emergencyLocationId') {
    this.#userId = userId;
    this.#keyMember = keyMember;
  }

  getLocations(): EmergencyLocation[] {
    const locations = [...this.#read().values()];
    if (!locations.length)
      log.info('[LocalStorageService.getLocations]: No locations found in localStorage.');
    return locations;
  }

  getDistinctLocations(): EmergencyLocation[] {
    return uniqBy(this.getLocations(), addressText);
  }

  getLocation(key: string): EmergencyLocation | undefined {
    return this.#read().get(key);
  }

  saveLocation(location: EmergencyLocation, networkId: string): void {
    if (!this.#keyMember) return;
    const saved = { networkId, ...location, country: countryCode(location.country) };
    this.#write(this.#read().set(location[this.#keyMember] ?? '', saved));
  }

  deleteLocation(key: string): void {
    const locations = this.#read();
    locations.delete(key);
    this.#write(locations);
  }

  saveVirtualLocation(answer: unknown): void {
    writeEntry(storageKeys.virtualLocation, this.#userId, answer);
  }

  getVirtualLocation(): unknown {
    return readEntry(storageKeys.virtualLocation, this.#userId);
  }

  #read(): Map<string, EmergencyLocation> {
    const own = recordOf(readEntry(storageKeys.locations, this.#userId));
    return new Map(Object.entries(own).map(([key, location]) => [key, textsOf(location)]));
  }

  #write(locations: Map<string, EmergencyLocation>): void {
    writeEntry(storageKeys.locations, this.#userId, Object.fromEntries(locations));
  }
}

/** Deletes it for all users. */
export function deleteVirtualLocation(): void {
  localStorage.removeItem(storageKeys.virtualLocation);
}

/** Stores a text if there is room. A full store must not prevent that a location is published. */
export function store(key: string, text: string): void {
  try {
    localStorage.setItem(key, text);
  } catch (failure) {
    log.error(`[LocalStorageService]: Could not store ${key}`, messageOf(failure));
  }
}

/** Reads the entries into a map, in which "__proto__" is a key like any other. */
function readEntries(key: string): Map<string, unknown> {
  const text = localStorage.getItem(key) || '{}';
  try {
    return new Map(Object.entries(recordOf(JSON.parse(text))));
  } catch {
    store(`${key}-unreadable`, text);
    return new Map();
  }
}

/** Under which key a user's entry lies: servers write an address in any case. */
function keyOf(userId: string, entries: Map<string, unknown>): string {
  if (entries.has(userId)) return userId;
  return [...entries.keys()].find((other) => other.toLowerCase() === userId.toLowerCase()) ?? userId;
}

function readEntry(key: string, userId: string): unknown {
  const entries = readEntries(key);
  return entries.get(keyOf(userId, entries));
}

function writeEntry(key: string, userId: string, value: unknown): void {
  const entries = readEntries(key);
  store(key, JSON.stringify(Object.fromEntries(entries.set(keyOf(userId, entries), value))));
}
