import type { TrustedTypesWindow } from 'trusted-types/lib/index.js';
import { installSql } from './index.ts';
import address from './worker.ts?worker&url';

const policy = (window as unknown as TrustedTypesWindow).trustedTypes!.createPolicy('sql-fixture', {
  createScriptURL: (url) => url,
});

/** The newest last. */
export const workers: Worker[] = [];

/** Gives the page a SQL store whose worker runs from the source. Each call acts as a new tab. */
export function useSql(): void {
  installSql(() => {
    workers.push(new Worker(policy.createScriptURL(address) as unknown as string, { type: 'module' }));
    return workers.at(-1)!;
  });
}

/** Ends the workers, as if the page had been killed. */
export function killWorkers(): void {
  for (const worker of workers.splice(0)) worker.terminate();
}
