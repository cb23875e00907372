import { expect, test, vi } from 'vitest';
import { replaceSettings, settings, type SettingRecord } from '../../../core/settings/tree.ts';
import { SettingsPage } from './page.ts';
import type { RowOf } from './rows.ts';

vi.mock('../../../server/settings/stored/persistence.ts', async (original) => ({
  ...(await original()),
  save: async () => {},
}));

test.each([
  [{ value: '1', access: 15 }, true, { value: '0', access: 15, userChanged: true }],
  [{ value: '0', access: '28' }, false, { value: '1', access: '28', userChanged: true }],
  [{ value: 'false', access: 5 }, true, { value: false, access: 5 }],
  [{ value: null, access: 2 }, false, { value: true, access: 2, userChanged: true }],
  [undefined, true, { value: false, access: 15, userChanged: true }],
])('a switch on %o', (option, checked, after) => {
  replaceSettings({ general: { show_dialpad: option as SettingRecord } });
  const page = new SettingsPage();
  page.addSettingsOption('Option', { key: 'general.show_dialpad', initial: true });
  const row = page.rows[0] as RowOf<'toggle'>;
  expect(row.checked).toBe(checked);
  row.change(!checked);
  expect(settings.general!.show_dialpad).toEqual(after);
});

test('a default stands in for what is missing or no number, and is not stored', () => {
  replaceSettings({ general: { config_version: { value: {}, access: 15 } } });
  const page = new SettingsPage();
  for (const key of ['serverPort', 'general.config_version'] as const) page.addNumberOption(key, key, 5060);
  expect(page.rows).toMatchObject([{ value: '5060' }, { value: '5060' }]);
  expect(Object.keys(settings)).toEqual(['general']);
});
