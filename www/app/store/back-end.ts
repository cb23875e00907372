import { build } from '../core/build.ts';
import { slots } from '../core/slots.ts';
import { useDatastore } from './datastore.ts';
import { DATASTORE_IDB } from './idb/index.ts';

/** iPhones and iPads lose what they keep in the object store before this major version. */
const FIRST_SOUND_IOS = 13;

/** Decides once, before anything opens the database, where it is kept. */
export function chooseDatastore(): void {
  const wantsSql =
    !build.useIndexedDB || (build.browser && iosVersion(navigator.userAgent) < FIRST_SOUND_IOS);
  useDatastore((wantsSql && slots.DATASTORE_WEBSQL) || DATASTORE_IDB);
}

/** The system's major version, as the browser on an iPhone, iPad or iPod names it; Infinity on other devices. */
function iosVersion(userAgent: string): number {
  const version = /\b(?:iPhone|iPad|iPod)\b.*? OS (\d+)/.exec(userAgent)?.[1];
  return version ? Number(version) : Infinity;
}
