import { vi } from 'vitest';
import type { BuildRecord } from '../../../start/record.ts';
import type { DataStore } from '../../store/datastore.ts';
import type { Owner } from './owner.ts';

// Imported before a test replaces the clock.
import '../../application/floors.ts';

type Platform = 'android' | 'ios' | 'osx' | 'win10' | 'browser';

/**
 * A device's files behind a host shell that answers later, as a real one does. There is one shell for all
 * devices: a test has to wait for its writes.
 */
export class Device {
  readonly files = new Map<string, string>();
  /** The names of the files written, in order. */
  readonly written: string[] = [];
  readonly logged: string[] = [];
  /** The web view's key-value store. */
  readonly stored = new Map<string, string>();
  /** One element for each restart: whether it kept the local data. */
  readonly restarts: boolean[] = [];
  full = false;
  /** Whose data the local database holds. */
  owner: Owner | undefined;

  /** The settings as a new page finds them. */
  async start(platform: Platform = 'android') {
    vi.resetModules();
    const none = { android: false, ios: false, osx: false, win10: false, browser: false };
    Object.assign((globalThis as unknown as { build: BuildRecord }).build, none, { [platform]: true });
    const { kivo } = await import('../../core/kivo.ts');
    const { bridge } = await import('../../core/bridge/index.ts');
    const { namespace } = await import('../../core/namespace.ts');
    const { slots } = await import('../../core/slots.ts');
    const { SETTINGS } = await import('./index.ts');
    const { WZAUTHMODEL } = await import('../../deploy/cloud-sign-in/index.ts');
    const { USER } = await import('../user/index.ts');
    const tree = await import('../../core/settings/tree.ts');
    const { useDatastore } = await import('../../store/datastore.ts');
    (await import('../../application/floors.ts')).connectFloors();
    useDatastore({ owner: async () => this.owner, dbConnectionStatus: () => false } as DataStore);
    Object.assign(kivo, namespace, bridge, {
      app: {
        restart: () => this.restarts.push(true),
        cleanAndRestart: async (keepData = false) => void this.restarts.push(keepData),
      },
      getNetworkStatus: (callback: (status: number) => void) => callback(2),
    });
    Object.assign(slots, {
      PLATFORM_PLUGIN: {
        log: (_level: number, _tag: string, text: string) => this.logged.push(text),
        clearLogFiles: () => {},
        purgeNotifications: () => {},
        setServerUriAndAuth: () => {},
        updateServiceGeofences: () => {},
      },
    });
    const store = {
      getItem: (key: string) => this.stored.get(key) ?? null,
      setItem: (key: string, value: string) => this.stored.set(key, value),
      removeItem: (key: string) => this.stored.delete(key),
    };
    Object.assign(globalThis, {
      localStorage: store,
      sessionStorage: store,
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
      USER,
      kivo,
      WZAUTHMODEL,
      get settings() {
        return tree.settings;
      },
    };
  }
}
