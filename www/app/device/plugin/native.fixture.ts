import type { ZamPlugin } from './native.ts';

/** A phone's native part with the given operations. Each call is noted, and what isn't given answers nothing. */
export function nativePart(operations: Partial<ZamPlugin> = {}) {
  const calls: unknown[][] = [];
  const zamPlugin = new Proxy(operations as Record<string, (...values: unknown[]) => unknown>, {
    get:
      (given, name: string) =>
      (...values: unknown[]) => {
        if (name !== 'log') calls.push([name, ...values]);
        return given[name]?.(...values);
      },
  });
  Object.assign(globalThis, { zamPlugin });
  return calls;
}
