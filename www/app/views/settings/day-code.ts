import { md5Of } from '../../core/text/md5.ts';
import type { BuildSettings } from '../../../start/settings.ts';

const CODE_LENGTH = 8;

/** The day on which the extended settings were unlocked is stored in this form, and only ever compared. */
export const todayText = (): string => new Date().toDateString();

/** What unlocks the extended settings on a local day. Supporters compute the same from the same two settings. */
export function dayCode(
  day: Date,
  { accessCodeConstant, accessCodeDigits }: Pick<BuildSettings, 'accessCodeConstant' | 'accessCodeDigits'>,
): string | undefined {
  const date = String(day.getFullYear() * 10_000 + (day.getMonth() + 1) * 100 + day.getDate());
  if (date.length !== CODE_LENGTH) return undefined;
  return md5Of(md5Of(accessCodeConstant) + md5Of(date))
    .slice(0, CODE_LENGTH)
    .replace(/[a-f]/g, (letter) => accessCodeDigits.charAt('abcdef'.indexOf(letter)));
}
