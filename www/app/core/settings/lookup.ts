import { settings, type SettingRecord, type SettingsTree } from './tree.ts';

/** Seen and changed by the user (1, 2) and by the administrator (4, 8). */
const ALL_ACCESS = 15;

/**
 * The record at a dotted path. It is created with the records on the way, which may take the place of a plain
 * value there, unless only an existing one is asked for.
 */
export function getSettingsFromDottedString(
  path: string,
  existingOnly?: false,
  root?: SettingsTree,
): SettingRecord;
export function getSettingsFromDottedString(
  path: string,
  existingOnly: boolean,
  root?: SettingsTree,
): SettingRecord | undefined;
export function getSettingsFromDottedString(
  path: string,
  existingOnly = false,
  root: SettingsTree = settings,
): SettingRecord | undefined {
  if (typeof path !== 'string') return { value: undefined };
  let record = root;
  for (const name of path.split('.')) {
    let next = Object.hasOwn(record, name) ? record[name] : undefined;
    if (typeof next !== 'object' || next === null) {
      if (existingOnly) return undefined;
      next = record[name] = {};
    }
    record = next;
  }
  record.access ??= ALL_ACCESS;
  return record as SettingRecord;
}

/** The value of the setting at a dotted path: whatever the saved file or the configuration server has put there. */
export function get(path: string): any {
  return getSettingsFromDottedString(path, true)?.value;
}
