import type { BuildRecord } from '../../start/record.ts';

/** The build record that the page's start script defined before the main program. */
export const build = (globalThis as unknown as { build: BuildRecord }).build;
