import { asText, isObject } from '../utils/records.ts';
import type { SettingPath, SettingValues } from './paths.ts';
import { settings, type Section, type SettingRecord, type SettingsTree } from './tree.ts';

/** Seen and changed by the user (1, 2) and by the administrator (4, 8). */
const ALL_ACCESS = 15;

/**
 * The record at a dotted path. It is created with the records on the way, which may take the place of a plain
 * value there, unless only an existing one is asked for.
 */
export function getSettingsFromDottedString(
  path: SettingPath,
  existingOnly?: false,
  root?: SettingsTree,
): SettingRecord;
export function getSettingsFromDottedString(
  path: SettingPath,
  existingOnly: boolean,
  root?: SettingsTree,
): SettingRecord | undefined;
export function getSettingsFromDottedString(
  path: SettingPath,
  existingOnly = false,
  root: SettingsTree = settings,
): SettingRecord | undefined {
  if (typeof path !== 'string') return { value: undefined };
  let record = root as Record<string, unknown>;
  for (const name of path.split('.')) {
    let next = Object.hasOwn(record, name) ? record[name] : undefined;
    if (!isObject(next)) {
      if (existingOnly) return undefined;
      next = record[name] = {};
    }
    record = next as Record<string, unknown>;
  }
  record.access ??= ALL_ACCESS;
  return record as Partial<SettingRecord> as SettingRecord;
}

/** The value of the setting at a dotted path, if it has one. */
export function get<Path extends SettingPath>(path: Path): SettingValues[Path] | undefined {
  return getSettingsFromDottedString(path, true)?.value as SettingValues[Path] | undefined;
}

/** The text of a setting that a configuration may write as a number; empty without one. */
export const textAt = (path: SettingPath): string => asText(get(path));

/** The same for a field of an account that is not, or not yet, the tree's. */
export const textIn = (account: Section | undefined, name: string): string => asText(account?.[name]?.value);

/** A configuration writes "off" as the text "0". Any other text is "on", "false" too. */
export function isOn(path: SettingPath, initial = false): boolean {
  const value: unknown = get(path);
  return value === undefined ? initial : Boolean(value) && value !== '0';
}
