import { afterEach, expect, test, vi } from 'vitest';
import { en } from '../../lang/en.ts';
import { Device } from '../server/settings/device.fixture.ts';

afterEach(() => void vi.useRealTimers());

test('who leaves all groups leaves also the one whose request got lost', async () => {
  const app = await new Device().start('browser');
  const { RINGGROUP } = await import('./ring-groups.ts');
  const { SERVICES } = await import('../server/services/index.ts');
  const { DialogUtils } = await import('../widgets/dialogs/dialog-utils.ts');
  const { CommsFailError } = await import('../server/errors.ts');
  Object.assign((await import('../core/locale.ts')).Locale, en);
  Object.assign(DialogUtils, { showToast() {} });
  app.SETTINGS.set('currentServerVersion', '9.6.1.0');
  Object.assign(app.USER.account, { pbxType: 'VORLUND_7710', globalGroupPresenceControl: true });
  const group = (groupNumber: string) => ({
    groupNumber,
    groupPresence: 'PRESENT',
    groupPresenceTemp: 'PRESENT',
  });
  const server = { globalGroupPresenceControl: '1', groupInfo: [group('2900'), group('2901')] };
  let isLost = true;
  Object.assign(SERVICES, {
    getGroupInfo: async () => structuredClone(server),
    updateGlobalGroupPresence: async (isIn: boolean) =>
      (server.globalGroupPresenceControl = isIn ? '1' : '0'),
    async updateGroupPresence(isPresent: boolean, _device: string, groupNumber: string) {
      if (isLost && groupNumber === '2901')
        throw new CommsFailError({ status: 504, statusText: '', body: '' });
      const found = server.groupInfo.find((each) => each.groupNumber === groupNumber)!;
      found.groupPresence = isPresent ? 'PRESENT' : 'ABSENT';
    },
  });
  await RINGGROUP.getGroups(true);
  vi.useFakeTimers();
  await RINGGROUP.switchGlobal();
  await vi.advanceTimersByTimeAsync(1000);
  const presence = () => server.groupInfo.map(({ groupPresence }) => groupPresence);
  expect(presence()).toEqual(['ABSENT', 'PRESENT']);
  isLost = false;
  await vi.advanceTimersByTimeAsync(5000);
  expect(presence()).toEqual(['ABSENT', 'ABSENT']);
});
