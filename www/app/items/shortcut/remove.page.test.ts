import { expect, onTestFinished, test, vi } from 'vitest';
import { Locale } from '../../core/locale.ts';
import type { ShortcutEntry } from '../../shortcuts/entry.ts';
import { keystore } from '../../shortcuts/keystore.ts';
import { state } from '../../shortcuts/state.ts';
import { removeShortcut } from './remove.ts';

test('if the server refuses to remove a tile, it stays and the user is told', async () => {
  // The toast stays as long as the clock stands.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const tile = {
    key: '1_shortcut',
    value: { type: 2, name: 'Taxi', phone: '555', index: 0 },
  } as ShortcutEntry;
  Object.assign(Locale, { S: { ShortcutNotRemoved: 'It stays' } });
  state.list = [tile];
  vi.spyOn(keystore, 'delete').mockRejectedValueOnce(new Error('No server')).mockResolvedValue(true);
  const toasts = () => Array.from(document.querySelectorAll('.toast-title'), (toast) => toast.textContent);

  await removeShortcut(tile);
  expect([state.list, toasts()]).toEqual([[tile], ['It stays']]);
  await removeShortcut(tile);
  expect([state.list, toasts().length]).toEqual([[], 1]);
});
