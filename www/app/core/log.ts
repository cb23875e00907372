import { settings } from '../server/settings/tree.ts';
import { slots } from './slots.ts';

/** Every level's bit set. */
const DEFAULT_LEVEL = 31;

/** The app's one logging facility: each line has a level and the tag of the area that writes it. */
export const LOG = {
  DEFAULT_LEVEL,

  d: (tag: string, text: string) => line(0, 1, tag, text),
  v: (tag: string, text: string) => line(1, 2, tag, text),
  i: (tag: string, text: string) => line(2, 4, tag, text),
  w: (tag: string, text: string) => line(3, 8, tag, text),
  /** Errors are written whatever the settings say. */
  e: (tag: string, text: string) => LOG.log(4, tag, text),

  log(level: number, tag: string, text: string): void {
    slots.PLATFORM_PLUGIN?.log?.(level, tag, text);
  },

  trace(_error: unknown): void {},
};

function line(level: number, bit: number, tag: string, text: string): void {
  if ((settings.logLevel ?? DEFAULT_LEVEL) & bit) LOG.log(level, tag, text);
}
