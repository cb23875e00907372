import { md5 } from '@noble/hashes/legacy.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import type { BuildSettings } from '../../../start/settings.ts';

const CODE_LENGTH = 8;

const digest = (text: string): string => bytesToHex(md5(utf8ToBytes(text)));

/** The day on which the extended settings were unlocked is stored in this form, and only ever compared. */
export const todayText = (): string => new Date().toDateString();

/** What unlocks the extended settings on a local day. Supporters compute the same from the same two settings. */
export function dayCode(
  day: Date,
  { accessCodeConstant, accessCodeDigits }: Pick<BuildSettings, 'accessCodeConstant' | 'accessCodeDigits'>,
): string | undefined {
  const date = String(day.getFullYear() * 10_000 + (day.getMonth() + 1) * 100 + day.getDate());
  if (date.length !== CODE_LENGTH) return undefined;
  return digest(digest(accessCodeConstant) + digest(date))
    .slice(0, CODE_LENGTH)
    .replace(/[a-f]/g, (letter) => accessCodeDigits.charAt('abcdef'.indexOf(letter)));
}
