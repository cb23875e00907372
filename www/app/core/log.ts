import { facts } from './facts.ts';
import { settings } from './settings/tree.ts';
import { md5Of } from './text/md5.ts';
import { unpublishedNumbers } from './text/unpublished-numbers.ts';
import { build } from './build.ts';
import { kivo } from './kivo.ts';
import { hideSecrets, obfuscate, redact } from './redact.ts';
import { slots } from './slots.ts';
import { trace } from './tracing/trace.ts';

/** Every level's bit set. */
const DEFAULT_LEVEL = 31;
const levelChars = ['D', 'V', 'I', 'W', 'E'];

type Text = string | (() => string);

/**
 * The app's one logging facility: each line has a level and the tag of the area that writes it. Secrets in
 * JSON and in addresses are hidden here, whoever writes the line; a bare secret looks like any other word and
 * needs `getPwLogHash`.
 */
export const LOG = {
  DEFAULT_LEVEL,
  /** The tags whose lines a desktop host's console shows in debug builds. If the list is empty, it shows all. */
  kivoLogFilterTags: [] as string[],

  // `text` may be a function, for a text that takes time to make: it is only called if the level is logged.
  d: (tag: string, text: Text) => line(0, 1, tag, text),
  v: (tag: string, text: Text) => line(1, 2, tag, text),
  i: (tag: string, text: Text) => line(2, 4, tag, text),
  w: (tag: string, text: Text) => line(3, 8, tag, text),
  /** Errors are logged at every level. */
  e: (tag: string, text: string) => LOG.log(4, tag, text),

  log(level: number, tag: string, text: string): void {
    const shown = LOG.hideSecrets(text);
    const tags = LOG.kivoLogFilterTags;
    if (build.debug && (build.win10 || build.osx) && (!tags.length || tags.includes(tag))) {
      kivo.log(`<${levelChars[level]}/${tag}> ${shown}`);
    }
    slots.PLATFORM_PLUGIN?.log(level, tag, shown);
  },

  /** An error's stack, in debug builds only. */
  trace,

  /**
   * The text that a log shows for a secret. The same secret has the same hash for the same user, so that lines
   * can be compared.
   */
  getPwLogHash(value: unknown): string {
    const login = facts.userLogin() ?? '';
    return `Hash: ${md5Of(`${build.settings.logHashPrefix}${login}${value}`)}`;
  },

  /** Hides the secrets in the JSON and the addresses of a text that doesn't go through the log. */
  hideSecrets: (text: string): string => hideSecrets(String(text), LOG.getPwLogHash),

  /** A setting's value as a log may show it. Whether it is a secret depends on the last name of the path. */
  settingText(path: string, value: unknown): string {
    const shown = LOG.redact(path.slice(path.lastIndexOf('.') + 1), value);
    return typeof shown === 'object' ? LOG.stringifyRedacted(shown) : String(shown);
  },

  // Replacers for JSON.stringify.
  redact: (key: string, value: unknown): unknown => redact(key, value, LOG.getPwLogHash),
  obfuscate(key: unknown, value: unknown): unknown {
    if (typeof key !== 'string') return JSON.stringify(value, LOG.obfuscate);
    const unpublished = unpublishedNumbers();
    return unpublished.length ? obfuscate(key, value, unpublished) : value;
  },

  stringifyRedacted: (value: unknown, indent?: number | string): string =>
    JSON.stringify(value, LOG.redact, indent),
  /** For a list, gives a list of texts. */
  stringifyObfuscated(value: unknown, indent?: number | string): string | string[] {
    const text = (item: unknown) => JSON.stringify(item, LOG.obfuscate, indent);
    return Array.isArray(value) ? value.map(text) : text(value);
  },
  stringifyRedactedAndObfuscated: (value: unknown, indent?: number | string): string =>
    JSON.stringify(value, (key, member) => LOG.obfuscate(key, LOG.redact(key, member)), indent),
  /** For records that refer to themselves: each record is written only once. */
  stringifyEscaped(value: unknown, indent?: number | string): string {
    const written = new Set<unknown>();
    const once = (_key: string, member: unknown) => {
      if (typeof member !== 'object' || member === null) return member;
      if (written.has(member)) return undefined;
      written.add(member);
      return member;
    };
    return JSON.stringify(value, once, indent);
  },

  cancelSendDiagnostics: (): void => slots.PLATFORM_PLUGIN?.cancelSendDiagnostics(),
  clearLogFiles: (): void => slots.PLATFORM_PLUGIN?.clearLogFiles(),
};

function line(level: number, bit: number, tag: string, text: Text): void {
  if ((settings.logLevel ?? DEFAULT_LEVEL) & bit)
    LOG.log(level, tag, typeof text === 'function' ? text() : text);
}
