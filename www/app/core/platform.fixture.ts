import type { PlatformPlugin } from '../device/platform-plugin.ts';

/** A platform that has no more than a test needs of it. */
export const platformWith = (operations: Partial<PlatformPlugin>): PlatformPlugin =>
  operations as PlatformPlugin;
