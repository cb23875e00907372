import type { PlatformPlugin } from '../device/platform-plugin.ts';

/** A platform with only the operations that a test needs. */
export const platformWith = (operations: Partial<PlatformPlugin>): PlatformPlugin =>
  operations as PlatformPlugin;
