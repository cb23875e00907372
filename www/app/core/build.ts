import type { BuildRecord } from '../../start/record.ts';

/** The build record that the page's start script defined before the main program. */
export const build = (globalThis as unknown as { build: BuildRecord }).build;

/**
 * Whether this is a browser's debug page that was loaded over http. Only such a page may speak to a server in the
 * clear.
 */
export function isPlainPage(): boolean {
  return build.browser && build.debug && location.protocol === 'http:';
}
