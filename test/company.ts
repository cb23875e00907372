import { everyHostAt } from '../tools/chromium.ts';
import { afterAll, beforeAll } from 'vitest';
import { startCompany, type Running, type StartOptions } from '../dev/servers/start.ts';

/**
 * Gives a test file a company of its own, under the addresses of production. Call it before `useBrowser`
 * and hand over `browserArgs`: they lead every host and port to it. The page lies at `address`.
 */
export function useCompany(options: StartOptions = {}) {
  const browserArgs: string[] = [];
  let running: Running;

  const platform = options.platform ?? 'browser';
  // A browser would fetch its configuration at some moment after the login, and restart its softphone then.
  const selfDeployment = platform === 'browser' ? 'nobody' : 'everybody';

  beforeAll(async () => {
    running = await startCompany({ secure: true, selfDeployment, ...options });
    // The browser starts after this and reads the list then.
    browserArgs.push(...everyHostAt(running.port));
  });
  afterAll(() => running?.close());

  return {
    browserArgs,
    platform,
    address: 'https://uc.test/',
    /** The company and the hands in it: `servers.actions`, `servers.troubles`, `servers.arrivals`. */
    get servers(): Running {
      return running;
    },
  };
}
