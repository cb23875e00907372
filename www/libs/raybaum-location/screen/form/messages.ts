import { messageOf, recordOf } from '../../model/outside.ts';
import type { ProviderType } from '../../model/records.ts';

const intradoTexts = new Map([
  [409001, 'geoCodeError'],
  [400015, 'hnoLengthExceeds'],
  [400010, 'streetMandatory'],
  [400011, 'streetLengthExceeds'],
  [400012, 'streetSuffixLengthExceeds'],
  [400009, 'prdInvalid'],
  [400013, 'podInvalid'],
  [400007, 'cityInvalid'],
  [400008, 'cityLengthExceeds'],
  [500, 'serverError'],
]);

/** The key of the text for a save that failed. */
export function failureText(failure: unknown, provider: ProviderType): string {
  if (provider === 'LIS') return 'lis.failedToSetLocation';
  if (provider === 'Intrado') {
    return `intrado.${intradoTexts.get(Number(recordOf(failure).messageId)) ?? 'failedToSetLocation'}`;
  }
  const isTaken = messageOf(failure).includes('Location name used already exists');
  return isTaken ? 'redSky.locationNameAlreadyExists' : 'redSky.failedToSetLocation';
}
