import { LOG } from '../../../core/log.ts';
import { settings } from '../../../core/settings/tree.ts';

export function printSettingsToLog(): void {
  LOG.i('settings', `Current settings: ${loggable(settings)}`);
}

/** The tree as text for the log, without secrets and without its deeper branches, which may have megabytes. */
export function loggable(tree: unknown): string {
  return LOG.stringifyRedacted(cut(tree, 4));
}

function cut(value: unknown, levels: number): unknown {
  if (typeof value !== 'object' || value === null) return value;
  if (levels < 0) return '…';
  if (Array.isArray(value)) return value.map((entry) => cut(entry, levels - 1));
  return Object.fromEntries(Object.entries(value).map(([name, entry]) => [name, cut(entry, levels - 1)]));
}
