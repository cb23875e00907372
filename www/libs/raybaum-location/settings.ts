import type { BuildRecord } from '../../start/record.ts';

/** The build record of the hosting page says where the helper and its installers are. */
export const hostBuild = (): BuildRecord => (globalThis as unknown as { build: BuildRecord }).build;
