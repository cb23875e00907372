import { expect, test, vi } from 'vitest';
import { USER } from '../../server/user/index.ts';
import { replaceSettings } from '../../core/settings/tree.ts';
import { getDialableFrom } from './dialables.ts';

test('a call doesn’t wait long for the call server’s devices', async () => {
  vi.useFakeTimers();
  replaceSettings({});
  const desk = { id: 1, label: 'Desk', number: '2001', dialableFrom: true };
  Object.assign(USER, {
    account: { pbxType: 'KOLBREK_Q8820' },
    getDestinations: async () => [desk],
    getCtiDevices: () => new Promise(() => {}),
  });
  const listed = vi.fn();
  void getDialableFrom().then(listed);
  await vi.advanceTimersByTimeAsync(2000);
  expect(listed).toHaveBeenCalledWith([desk]);
});
