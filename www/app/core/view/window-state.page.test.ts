import { expect, test, vi } from 'vitest';
import { WindowStateManager } from './window-state.ts';

test('a tab takes over from one that is still closing', async () => {
  const wait = vi.spyOn(AbortSignal, 'timeout').mockReturnValue(new AbortController().signal);
  const close = await new Promise<() => void>((open) => {
    void navigator.locks.request('dravix.mainWindow', () => new Promise<void>(open));
  });
  wait.mockReturnValueOnce(AbortSignal.abort());
  expect(await WindowStateManager.claimMainWindow()).toBe(false);
  const inherits = WindowStateManager.inheritMainWindow();
  await expect.poll(async () => (await navigator.locks.query()).pending).toHaveLength(1);
  close();
  expect(await inherits).toBe(true);
  expect(WindowStateManager.isMainWindow()).toBe(true);
});
