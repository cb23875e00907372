import type { AndroidPlugin } from './plugin/index.ts';

type Operations = typeof AndroidPlugin;

/** What the app asks the platform for. */
export interface PlatformPlugin extends Operations {
  // Only other platforms' plugins have these: test for them.
  newRequest?(): XMLHttpRequest;
  enableDebug?(): void;
  /** JSON text. */
  getSimpleDeploymentData?(): Promise<string>;
}
