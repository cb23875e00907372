import { get as getSetting } from '../../../core/settings/lookup.ts';
import { LOG } from '../../../core/log.ts';

/**
 * Whether the client service server is of at least this release. Only the positions that both versions have
 * are compared: a server "9.2" meets "9.2.0.104". Without a known server version the answer is no.
 */
export function isMinServer(minimum: string, current?: string): boolean {
  const version = current || getSetting('currentServerVersion');
  if (!version) {
    LOG.e('utils', `isMinServer(${minimum}) unable to determine as the current server version is unknown!`);
    return false;
  }
  const parts = String(version).split('.');
  for (const [position, text] of minimum.split('.').entries()) {
    // A missing or empty part, as at the end of "7.3.", is not a number and is ignored.
    const wanted = parseInt(text, 10);
    const found = parseInt(parts[position] ?? '', 10);
    if (wanted > found) return false;
    if (wanted < found) return true;
  }
  return true;
}

/** Compares two versions and gives -1, 0 or 1. Missing parts count as 0, so 9.1 and 9.1.0 are equal. */
export function compareVersionNumbers(a: string, b: string): -1 | 0 | 1 {
  const [left, right] = [versionParts(a), versionParts(b)];
  for (let position = 0; position < Math.max(left.length, right.length); position++) {
    const difference = (left[position] ?? 0) - (right[position] ?? 0);
    if (difference) return difference < 0 ? -1 : 1;
  }
  return 0;
}

/** Whether the version lies between the two bounds or equals one of them. The bounds may come in either order. */
export function isBetweenVersions(version: string, bound: string, otherBound: string): boolean {
  const [low, high] =
    compareVersionNumbers(bound, otherBound) > 0 ? [otherBound, bound] : [bound, otherBound];
  return compareVersionNumbers(low, version) <= 0 && compareVersionNumbers(version, high) <= 0;
}

function versionParts(version: string): number[] {
  if (!/^\d+(\.\d+)*$/.test(version)) throw new Error(`${version} is not a valid version number!`);
  return version.split('.').map(Number);
}
