import type { BuildRecord } from '../../start/record.ts';

/** The build record of the host's page, which names the addresses of the helper and its installers. */
export const hostBuild = (): BuildRecord => (globalThis as unknown as { build: BuildRecord }).build;
