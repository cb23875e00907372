import { build } from '../../core/build.ts';
import { getLangCode } from '../../core/text/language-codes.ts';
import type { JoinAnswer } from './record.ts';

/** The languages of the conference's page, each with its usual region first. */
const languages = {
  en: ['US', 'GB'],
  fr: ['FR', 'CA'],
  de: ['DE'],
  es: ['ES', 'MX'],
  da: ['DK'],
  fi: ['FI'],
  it: ['IT'],
  nl: ['NL'],
  pt: ['PT'],
  sv: ['SE'],
  nn: ['NO'],
  zh: ['CN'],
};

/** The address with the necessary escapes. Empty if it isn't safe to send the personal id there. */
export function safeAddress(address: unknown): string {
  if (typeof address !== 'string' || !URL.canParse(address)) return '';
  const { protocol, href } = new URL(address);
  const isPlainDebug = build.debug && protocol === 'http:' && globalThis.location?.protocol === protocol;
  return protocol === 'https:' || isPlainDebug ? href : '';
}

export function webAddressOf(answer: JoinAnswer | undefined): string {
  return safeAddress(answer?._links?.weburl?.href);
}

export function inOwnLanguage(address: string): string {
  return address.replace('/en-us/', `/${encodeURIComponent(getLangCode(languages, true).toLowerCase())}/`);
}
