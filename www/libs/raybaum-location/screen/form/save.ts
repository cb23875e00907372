import { mapValues } from 'es-toolkit';
import { current } from '../../current.ts';
import { locationService } from '../../location-service.ts';
import { log } from '../../log.ts';
import { ProvisionCode } from '../../model/constants.ts';
import { logTexts } from '../../model/log-texts.ts';
import { messageOf } from '../../model/outside.ts';
import { postalCodeOf } from '../../model/records.ts';
import type { Address, AddressField, EmergencyLocation, SetLocationResult } from '../../model/records.ts';
import { state } from '../../state.ts';
import { failingChecks } from './checks.ts';
import { failureText } from './messages.ts';
import type { FormState } from './state.ts';

const tag = '[LocationService.setLocation]:';
const formTag = '[SetLocationComponent.setLocation]:';

/** Checks the form and gives the first field with an error. */
export function check(form: FormState): AddressField | undefined {
  form.submitted = true;
  const failing = [...failingChecks(form.values, form.provider).keys()];
  if (failing.length)
    log.error(`${tag} ${logTexts.saveFailed}. Invalid form controls`, JSON.stringify(failing));
  return failing[0];
}

/**
 * Saves the form's address, or a suggested one. Answers whether the form can be closed. An address that was only filled
 * in becomes a suggestion, which the user has to confirm.
 */
export async function save(form: FormState, suggestion?: EmergencyLocation): Promise<boolean> {
  if (form.isSaving) return false;
  form.errorMessage = '';
  form.values = mapValues(form.values, (value) => value.trim());
  form.values.postalCode = postalCodeOf(form.values.postalCode.toUpperCase())!;
  if (!form.isMeant && !suggestion) {
    form.view = { name: 'suggestions', addresses: [form.values], chosen: 0 };
    return false;
  }
  form.isSaving = true;
  log.info(`${tag} ${logTexts.saveStarted}.`);
  const address = suggestion ? withSuggestion(form.values, suggestion) : form.values;
  const { situation } = current;
  try {
    const result = await locationService.setLocation({
      ...address,
      emergencyLocationId: form.source?.emergencyLocationId,
    });
    // If the user has moved in the meantime, the answer concerns another place than the one on the page.
    return situation.aborted && result.location ? true : take(form, result);
  } catch (failure) {
    form.errorMessage = failureText(failure, form.provider);
    log.error('Failed to call setLocation:', messageOf(failure));
    return false;
  } finally {
    form.isSaving = false;
    log.info(`${tag} ${logTexts.saveCompleted}.`);
  }
}

/** The suggested address. Floor and room stay as they were typed, unless the suggestion has its own. */
function withSuggestion(entered: Address, suggestion: EmergencyLocation): EmergencyLocation {
  return {
    ...suggestion,
    locationName: entered.locationName,
    locationInfo: suggestion.locationInfo || entered.locationInfo,
    country: suggestion.country || entered.country,
  };
}

function take(form: FormState, { provisionCode, location, addressList = [] }: SetLocationResult): boolean {
  if (location) {
    const isExact = provisionCode === ProvisionCode.Valid;
    log.info(`${formTag} ${isExact ? 'Correct address' : 'Address is corrected'}`);
    state.currentError$.next(undefined);
    if (!isExact) form.view = { name: 'corrected', location };
    return isExact;
  }
  const addresses = addressList.filter(({ street }) => street);
  if (provisionCode === ProvisionCode.MultipleAddress && addresses.length) {
    log.info(`${formTag} Ambiguous address`);
    form.view = { name: 'suggestions', addresses, chosen: 0 };
  } else {
    const isCountry = provisionCode === ProvisionCode.InvalidCountry;
    form.errorMessage = isCountry ? 'redSky.countryNotValid' : 'redSky.addressNotCorrect';
    form.view = { name: 'form' };
    log.error(formTag, form.errorMessage);
  }
  return false;
}
