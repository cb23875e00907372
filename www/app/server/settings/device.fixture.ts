import { vi } from 'vitest';
import type { BuildRecord } from '../../../start/record.ts';

type Platform = 'android' | 'ios' | 'osx' | 'win10' | 'browser';

/**
 * A device's files behind a host shell that answers later, as a real one does. There is one shell at a time:
 * a test waits for its writes.
 */
export class Device {
  readonly files = new Map<string, string>();
  /** The names of the files written, in order. */
  readonly written: string[] = [];
  readonly logged: string[] = [];
  full = false;

  /** The settings as a new page finds them. */
  async start(platform: Platform = 'android') {
    vi.resetModules();
    const none = { android: false, ios: false, osx: false, win10: false, browser: false };
    Object.assign((globalThis as unknown as { build: BuildRecord }).build, none, { [platform]: true });
    const { kivo } = await import('../../core/kivo.ts');
    const { bridge } = await import('../../core/bridge/index.ts');
    const { slots } = await import('../../core/slots.ts');
    const { neighbours } = await import('../../neighbours.ts');
    const { SETTINGS } = await import('./index.ts');
    const tree = await import('./tree.ts');
    Object.assign(kivo, bridge);
    Object.assign(slots, {
      PLATFORM_PLUGIN: { log: (_level: number, _tag: string, text: string) => this.logged.push(text) },
    });
    Object.assign(globalThis, {
      Quendar: {
        getText: (name: string) => setTimeout(() => kivo.getTextCallback(this.files.get(name) ?? '')),
        setText: (name: string, text: string) =>
          setTimeout(() => {
            this.written.push(name);
            if (!this.full) this.files.set(name, text);
            kivo.setTextCallback(!this.full);
          }),
      },
    });
    return {
      SETTINGS,
      neighbours,
      get settings() {
        return tree.settings;
      },
    };
  }
}
