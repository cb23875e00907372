import { LOG } from '../../core/log.ts';
import { deepCopy, isObject, safeKeys } from '../../core/utils/records.ts';

type Branch = Record<string, unknown>;

/** Merges the saved values into the defaults, in place. If the two are of different kinds, the default stays. */
export function mergeSaved(defaults: Branch, saved: Branch): void {
  for (const key of safeKeys(saved)) {
    const [standard, value] = [defaults[key], saved[key]];
    if (isObject(standard)) {
      if (!isObject(value)) {
        LOG.w('settingsModel', `merging setting would replace object with simple type, skipping ${key}`);
        continue;
      }
      mergeSaved(standard, hasWrongType(standard, value) ? restored(key, standard, value) : value);
    } else if (standard != null && isObject(value)) {
      LOG.w(
        'settingsModel',
        `merging setting would replace simple type with object, skipping setting for key: ${key}`,
      );
    } else {
      defaults[key] = deepCopy(value);
    }
  }
}

function hasWrongType(standard: Branch, saved: Branch): boolean {
  const { checkType } = standard;
  return 'value' in standard && Boolean(checkType) && typeof saved.value !== checkType;
}

function restored(key: string, standard: Branch, saved: Branch): Branch {
  LOG.d('settingsModel', `setting has invalid value, restoring to default: ${key}`);
  return { ...saved, value: standard.value };
}
