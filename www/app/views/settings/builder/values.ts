import type { SettingPath } from '../../../core/settings/paths.ts';
import { SETTINGS } from '../../../server/settings/index.ts';

/** Switches a setting. One that came as "1" or "0" stays a text, as the softphone reads it so. */
export function switchTo(key: SettingPath, on: boolean, initial?: string): void {
  const isText = ['0', '1'].some((text) => text === (SETTINGS.get(key) ?? initial));
  SETTINGS.set(key, isText ? String(Number(on)) : on);
}

/** The setting's text; none if it is missing, empty, or neither a text nor a number. */
export function textOf(key: SettingPath): string | undefined {
  const value: unknown = SETTINGS.get(key);
  return (typeof value === 'string' && value) || typeof value === 'number' ? String(value) : undefined;
}

/** Stores a text that isn't marked as the user's own, so that the administrator's next configuration overwrites it. */
export function storeText(key: SettingPath, text: string): void {
  SETTINGS.getSettingsFromDottedString(key).value = text;
  void SETTINGS.save();
}
