import { afterEach, expect, test, vi } from 'vitest';
import { en } from '../../lang/en.ts';
import { Device } from '../server/settings/device.fixture.ts';

afterEach(() => void vi.useRealTimers());

async function start() {
  const app = await new Device().start('browser');
  const { RINGGROUP } = await import('./ring-groups.ts');
  const { SERVICES } = await import('../server/services/index.ts');
  const { DialogUtils } = await import('../widgets/dialogs/dialog-utils.ts');
  Object.assign((await import('../core/locale.ts')).Locale, en);
  const showToast = vi.fn();
  Object.assign(DialogUtils, { showToast });
  app.SETTINGS.set('currentServerVersion', '9.6.1.0');
  Object.assign(app.USER.account, { pbxType: 'VORLUND_7710', globalGroupPresenceControl: true });
  return { RINGGROUP, SERVICES, showToast, app };
}

test('leaving all groups is retried for one whose request was lost, and changes no choice', async () => {
  const { RINGGROUP, SERVICES, showToast } = await start();
  const { CommsFailError } = await import('../server/errors.ts');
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
    async updateGroupPresence(isPresent: boolean, _device: string, groupNumber: string, choice: boolean) {
      if (isLost && groupNumber === '2901')
        throw new CommsFailError({ status: 504, statusText: '', body: '' });
      const found = server.groupInfo.find((each) => each.groupNumber === groupNumber)!;
      found.groupPresence = isPresent ? 'PRESENT' : 'ABSENT';
      found.groupPresenceTemp = choice ? 'PRESENT' : 'ABSENT';
    },
  });
  await RINGGROUP.getGroups(true);
  vi.useFakeTimers();
  await RINGGROUP.switchGlobal();
  await vi.advanceTimersByTimeAsync(1000);
  const presence = () => server.groupInfo.map(({ groupPresence }) => groupPresence);
  expect(presence()).toEqual(['ABSENT', 'PRESENT']);
  await vi.advanceTimersByTimeAsync(5000);
  isLost = false;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(presence()).toEqual(['ABSENT', 'ABSENT']);
  expect(showToast).toHaveBeenCalledOnce();

  isLost = true;
  await RINGGROUP.switchGlobal();
  await vi.advanceTimersByTimeAsync(1000);
  isLost = false;
  await vi.advanceTimersByTimeAsync(60_000);
  expect(server.groupInfo.map(({ groupPresenceTemp }) => groupPresenceTemp)).toEqual(['PRESENT', 'PRESENT']);
});

test.each([
  ['comes back into', '0', true],
  ['leaves', '1', false],
])('who %s all groups keeps the choices made on another device', async (_what, toggle, isIn) => {
  const { RINGGROUP, SERVICES, app } = await start();
  app.USER.account.globalGroupPresenceControl = !isIn;
  const group = { groupNumber: '2900', groupPresence: 'PRESENT', groupPresenceTemp: 'PRESENT' };
  const updateGroupPresence = vi.fn(async () => {});
  Object.assign(SERVICES, {
    getGroupInfo: async () => ({ globalGroupPresenceControl: toggle, groupInfo: [{ ...group }] }),
    updateGlobalGroupPresence: async () => {},
    updateGroupPresence,
  });
  await RINGGROUP.getGroups(true);
  Object.assign(group, { groupPresence: 'ABSENT', groupPresenceTemp: 'ABSENT' });
  await RINGGROUP.switchGlobal();
  expect(RINGGROUP.globalToggle()).toBe(isIn);
  await expect.poll(() => updateGroupPresence.mock.lastCall).toMatchObject([false, undefined, '2900', false]);
});

test.each([
  [0, false],
  ['0', false],
  [1, true],
])('the switch for all groups is read from %j', async (globalGroupPresenceControl, isIn) => {
  const { RINGGROUP, SERVICES } = await start();
  const updateGlobalGroupPresence = vi.fn(async () => {});
  const group = {
    groupNumber: 2900,
    groupName: null,
    groupPresence: 'ABSENT',
    groupPresenceTemp: 'PRESENT',
  };
  Object.assign(SERVICES, {
    getGroupInfo: async () => ({ globalGroupPresenceControl, groupInfo: group }),
    updateGlobalGroupPresence,
  });
  expect(await RINGGROUP.getGroups(true)).toMatchObject([
    { groupNumber: '2900', groupName: '2900', groupPresence: !isIn },
  ]);
  expect(RINGGROUP.globalToggle()).toBe(isIn);
  expect(updateGlobalGroupPresence).not.toHaveBeenCalled();
});

test('the switch for all groups keeps the choice of each phone, and leaving one group applies to both phones', async () => {
  const { RINGGROUP, SERVICES } = await start();
  const group = { groupNumber: '2900', groupPresence: 'PRESENT' };
  const told: unknown[][] = [];
  Object.assign(SERVICES, {
    getGroupInfo: async () => ({
      globalGroupPresenceControl: '1',
      groupInfo: [
        { ...group, number: '2001' },
        { ...group, number: '82001', groupPresence: 'ABSENT' },
      ],
    }),
    updateGroupPresence: async (...[isPresent, device, , remembered]: unknown[]) =>
      told.push([device, isPresent, remembered]),
  });
  expect(await RINGGROUP.getGroups(true)).toHaveLength(1);
  await RINGGROUP.updateGroupsPresence();
  await RINGGROUP.updatePresence(false, '2900', false, false);
  expect(told).toEqual([
    ['2001', true, true],
    ['82001', false, false],
    ['2001', false, false],
    ['82001', false, false],
  ]);
});

test.each([
  [503, 'fails'],
  [500, 'fails'],
  [404, 'ends'],
])('a sync whose groups are answered with %i %s', async (status, outcome) => {
  const { RINGGROUP, SERVICES } = await start();
  const { CommsFailError } = await import('../server/errors.ts');
  Object.assign(SERVICES, {
    getGroupInfo: () => CommsFailError.Reject({ status, statusText: '', body: '' }),
  });
  const sync = RINGGROUP.startSync().then(
    () => 'ends',
    () => 'fails',
  );
  expect(await sync).toBe(outcome);
});
