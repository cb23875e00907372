import { build } from '../../core/build.ts';
import { LOG } from '../../core/log.ts';
import { USER } from '../../server/user/index.ts';

const toneType = {
  Busy: 'busytone',
  CallMeBack: 'callmeback',
  Dialtone: 'dialtone',
  Ringback: 'ringback',
  Recording: 'recording',
  Invalid: 'invalid',
} as const;

/** How a country's file of each type ends. The call-me-back tone is the same everywhere. */
const suffixes: Record<string, string | undefined> = {
  busytone: 'b',
  dialtone: 'd',
  ringback: 'rbi',
  recording: 'r',
  invalid: 'ir',
};

const prefixes: Record<string, string | undefined> = {
  AU: 'aus',
  BR: 'br',
  NL: 'dut',
  FR: 'fr',
  DE: 'ger',
  IT: 'it',
  MX: 'lata',
  PT: 'por',
  ES: 'spn',
  GB: 'uk',
  NZ: 'zea',
};

/** The tones that say how a call gets on, as the user knows them from their country. */
export const TONES = { toneType, getTone };

function getTone(type: string): string | undefined {
  if (!Object.values<string>(toneType).includes(type)) {
    LOG.w('Tones', `'${type}' is not a valid tone type.`);
    return undefined;
  }
  const { countryCode = '' } = USER.account;
  const [prefix, suffix] = [prefixes[countryCode], suffixes[type]];
  if (!prefix) LOG.d('Tones', `No localised tones found for country code '${countryCode}', using defaults.`);
  return soundFile('ringtones', prefix && suffix ? `${prefix}_${suffix}` : type);
}

/** The Windows shell knows its sounds by the names of resources. */
export function soundFile(folder: string, name: string): string {
  return build.win10 ? `www.resources.${folder}.${name}.wav` : `resources/${folder}/${name}.wav`;
}
