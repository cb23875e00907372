import { addressFields, type Address, type AddressField, type ProviderType } from '../../model/records.ts';

type Limits = Partial<Record<AddressField, [characters: number, text: string]>>;

const limits: Record<ProviderType, Limits> = {
  RedSky: { locationInfo: [20, 'exceedingFieldLengthForRedSky'] },
  Intrado: {
    locationName: [56, 'intrado.exceedingLocationNameFieldLengthIntrado'],
    locationInfo: [60, 'intrado.exceedingLocationInfoFieldLengthIntrado'],
  },
  LIS: { locationInfo: [60, 'exceedingFieldLengthForLIS'] },
};

/** A US code may have the four digits for the block, as browsers fill it in. They aren't sent. */
const postalCodePattern = /^[0-9]{5}(?:-[0-9]{4})?$|^[A-Za-z][0-9][A-Za-z] ?[0-9][A-Za-z][0-9]$/;

/** The fields of the form, in the order on the screen. */
export function fieldsOf(provider: ProviderType): AddressField[] {
  return addressFields.filter((field) => provider !== 'LIS' || field !== 'locationName');
}

export const isRequired = (field: AddressField): boolean => field !== 'locationInfo';

/**
 * The fields with errors, in the order on the screen, each with the key of its text. Blanks at both ends don't
 * count, as they aren't sent.
 */
export function failingChecks(values: Address, provider: ProviderType): Map<AddressField, string> {
  const failing = new Map<AddressField, string>();
  for (const field of fieldsOf(provider)) {
    const value = values[field].trim();
    const [characters = Infinity, tooLong = ''] = limits[provider][field] ?? [];
    if (!value && isRequired(field)) failing.set(field, `${field}Required`);
    else if (value.length > characters) failing.set(field, tooLong);
    else if (field === 'postalCode' && !postalCodePattern.test(value))
      failing.set(field, 'postalCodeNotValid');
  }
  return failing;
}
