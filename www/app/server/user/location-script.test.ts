import { connectFloors } from '../../application/floors.ts';
import { afterEach, expect, test, vi } from 'vitest';
import { on } from '../../core/bus.ts';
import { PSP } from '../../softphone/index.ts';
import { loadRaybaumScript } from './location-script.ts';
import { held, user } from './state.ts';

connectFloors();

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a location component that didn’t load is loaded a minute later', async () => {
  vi.useFakeTimers();
  let loads = 0;
  const append = (script: HTMLScriptElement) => script[loads++ ? 'onload' : 'onerror']!({} as never);
  const createElement = () => ({ remove() {} });
  vi.stubGlobal('window', {});
  vi.stubGlobal('document', { baseURI: 'https://uc.test/', createElement, head: { append } });
  Object.assign(PSP, { supported: () => true });
  held.rights = { SoftPhone: true, SIPMobile: true };
  user.account = { raybaumSecret: 's', raybaumUrl: 'https://held.test', heldOrdId: '1' };
  const ended = new AbortController();
  // The footer does the same.
  on('reconfigureRayBaum', () => void loadRaybaumScript(), ended.signal);

  await expect(loadRaybaumScript().promise).rejects.toThrow(/raybaum-location/);
  await vi.advanceTimersByTimeAsync(60_000);
  expect([loads, loadRaybaumScript().state]).toEqual([2, 'fulfilled']);
  ended.abort();
});
