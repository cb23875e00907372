import { expect, onTestFinished, test, vi } from 'vitest';
import { Device } from '../server/settings/device.fixture.ts';

test('a second client in use asks for the softphone’s line every ten minutes, and at once if it is off', async () => {
  const { SETTINGS, USER } = await new Device().start('browser');
  const [{ checkIfStillAway }, { front }, { PSP }, { SERVICES }, { WSP }] = await Promise.all([
    import('./away.ts'),
    import('../softphone/front/state.ts'),
    import('../softphone/index.ts'),
    import('../server/services/index.ts'),
    import('../server/socket/index.ts'),
  ]);
  let questions = 0;
  const sendClaimRegistration = async () => ({ val: `somebody else, ${++questions}` });
  Object.assign(SERVICES, { sendClaimRegistration });
  Object.assign(WSP, { reconnect() {} });
  Object.assign(front, { claim: PSP.CS_ClaimedElsewhere, sipPhoneId: 503 });
  USER.account = { pbxType: 'VORLUND_7710' };
  const line = { id: 503, clHasSoftphone: true, clIsOnline: true };
  USER.destinations = [line];
  SETTINGS.set('general.use_softphone', true);

  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  for (let second = 0; second < 3600; second++) {
    checkIfStillAway();
    await vi.advanceTimersByTimeAsync(1000);
  }
  expect(questions).toBe(6);

  // The other client's window was closed, which tells nobody that it has gone.
  line.clIsOnline = false;
  for (let time = 0; time < 3; time++) {
    await vi.advanceTimersByTimeAsync(11_000);
    checkIfStillAway();
  }
  expect(questions).toBe(9);
});
