import { LOG } from '../../core/log.ts';

/** The names that configurations use for `general.log_level`. */
const MASKS: Record<string, number> = { error: 16, warning: 24, info: 28, debug: 31, critical: 16 };

/** The mask for a configured level. A number already is a mask; an unknown name logs everything. */
export function logMask(level: unknown): number {
  if (typeof level === 'number') return level;
  return MASKS[String(level || 'info').toLowerCase()] ?? LOG.DEFAULT_LEVEL;
}

/** The mask by which the log is really written: one level more than configured. */
export function effectiveLogMask(mask: number): number {
  return { 16: 24, 24: 28, 28: 31 }[mask] ?? mask;
}
