import { expect, test, vi } from 'vitest';
import { Deferred } from '../core/deferred.ts';
import { Device } from '../server/settings/device.fixture.ts';

// Loaded before the time of a test runs.
import './network.ts';

const offers = vi.hoisted(() => ({ open: 0 }));
vi.mock('../server/restart-offer.ts', () => ({
  offerRestart: () => offers.open++,
  withdrawRestartOffer: () => (offers.open = 0),
}));

test.each(['ZAM', 'Ferrun'])(
  'a %s account that started without a network is offered a restart at each return of it',
  async (provider) => {
    const { kivo, SETTINGS } = await new Device().start('browser');
    const { PHONE } = await import('../calls/dial/phone.ts');
    const { onNetworkStateChange } = await import('./network.ts');
    Object.assign(PHONE, { onNetworkStateChange() {} });
    Object.assign(kivo.app, { launchedWithoutInternet: true, initialNetworkStateDeferred: new Deferred() });
    SETTINGS.setAuthProvider(provider);
    SETTINGS.isTokenValid = () => true;

    for (const [state, open] of [
      [2, 1],
      [0, 0],
      [2, 1],
      [0, 0],
    ] as const) {
      onNetworkStateChange(state);
      await expect.poll(() => offers.open).toBe(open);
    }
    await SETTINGS.save();
  },
);
