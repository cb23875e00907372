import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { md5 } from '@noble/hashes/legacy.js';
import { SETTINGS } from '../server/settings/index.ts';
import { settings } from '../core/settings/tree.ts';
import type { PlatformData } from '../core/bridge/shell.ts';
import { build } from '../core/build.ts';
import { kivo } from '../core/kivo.ts';
import { createRealUUID } from '../core/utils/credentials.ts';

/** The server keeps one session for each device. A browser has no identifier of its own, so it keeps a made one. */
export async function deviceIdentifier(data: PlatformData): Promise<string> {
  return build.browser ? identifierOfWindow(identifierOfBrowser(data)) : (data.UI ?? '');
}

/**
 * Windows of one browser are devices of their own: with one identifier, they would take the session from each other
 * without end. Each takes the first that is free, so that the server meets no more of them than were open at once.
 */
async function identifierOfWindow(first: string): Promise<string> {
  let identifier = first;
  for (let window = 2; !(await isFree(identifier)); window++) identifier = digest(`${first} ${window}`);
  return identifier;
}

/** Takes it until the page ends. Over plain http, browsers have no locks. */
function isFree(identifier: string): Promise<boolean> {
  const { locks } = navigator as Partial<Navigator>;
  return new Promise((resolve) => {
    if (!locks) return resolve(true);
    const take = (lock: Lock | null) => {
      resolve(lock !== null);
      return lock && new Promise(() => {});
    };
    locks.request(`device ${identifier}`, { ifAvailable: true }, take).catch(() => resolve(true));
  });
}

const digest = (text: string): string => bytesToHex(md5(utf8ToBytes(text)));

function identifierOfBrowser(data: PlatformData): string {
  if (!settings.wspSKeyRandom) {
    const seed = `${JSON.stringify(data)}${Date.now()}${createRealUUID()}`;
    settings.wspSKeyRandom = digest(seed);
    kivo.log(`creating new device Id ${settings.wspSKeyRandom}`);
    void SETTINGS.save();
  }
  return settings.wspSKeyRandom;
}
