import { expect, onTestFinished, test, vi } from 'vitest';
import { en } from '../../lang/en.ts';
import { Device } from '../server/settings/device.fixture.ts';

vi.mock('../widgets/dialogs/ok-dialogs.ts', async (original) => ({
  ...(await original()),
  showToast: vi.fn(),
}));

test('who is asked to reload the page isn’t in a call', async () => {
  await new Device().start('browser');
  const [{ Locale }, { COMMS }, { PSP }, { showToast }, { watchForUpdate }] = await Promise.all([
    import('../core/locale.ts'),
    import('../server/http/index.ts'),
    import('../softphone/index.ts'),
    import('../widgets/dialogs/ok-dialogs.ts'),
    import('./update-check.ts'),
  ]);
  Object.assign(Locale, en);
  const newRequest = () => ({ status: 200, responseText: '{"version":"99.0.0"}' });
  Object.assign(COMMS, { newRequest, openXHR: async () => {}, sendXHR: async () => {} });
  Object.assign(globalThis, { location: new URL('https://uc.test/') });
  const isCalling = vi.spyOn(PSP, 'isActiveCall').mockReturnValue(true);
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  void watchForUpdate();
  await vi.advanceTimersByTimeAsync(6 * 3_600_000 + 1000);
  expect(showToast).not.toHaveBeenCalled();
  isCalling.mockReturnValue(false);
  await vi.advanceTimersByTimeAsync(1000);
  expect(showToast).toHaveBeenCalledOnce();
});
