import { live } from 'lit/directives/live.js';
import { html, nothing, type TemplateResult } from 'lit/html.js';
import type { AddressField, EmergencyLocation } from '../../model/records.ts';
import { t } from '../../texts.ts';
import { keyOf, summaryOf } from '../list.ts';
import type { SelectOption } from '../select.ts';
import { failingChecks, fieldsOf, isRequired } from './checks.ts';
import { countries, statesOf } from './regions.ts';
import type { FormState } from './state.ts';

const autocompletes: Partial<Record<AddressField, string>> = {
  locationInfo: 'address-line2',
  street: 'address-line1',
  city: 'address-level2',
  postalCode: 'postal-code',
};

export const idOf = (field: string): string => `raybaum-${field}`;

/** The fields for the address, below the saved locations from which they can be filled. */
export function fields(
  form: FormState,
  saved: readonly EmergencyLocation[],
  redraw: () => void,
): TemplateResult {
  const failing = failingChecks(form.values, form.provider);

  function row(field: AddressField): TemplateResult {
    const error = form.submitted || form.left.has(field) ? failing.get(field) : undefined;
    const options = { country: countries, state: statesOf(form.values.country) }[field as string];
    const set = (value: string) => {
      form.set(field, value);
      redraw();
    };
    const leave = () => {
      form.left.add(field);
      redraw();
    };
    return html`<div class="raybaum-field ${field}" @focusout=${leave}>
      ${label(field, isRequired(field))}
      ${options ? select(field, options, form.values[field], set, Boolean(error)) : input(field, form.values[field], set, Boolean(error))}
      <p class="raybaum-field-error" id="${idOf(field)}-error" aria-live="polite">${error && t(error)}</p>
    </div>`;
  }

  function copyFrom(): TemplateResult {
    const options = saved.map((location) => ({ text: summaryOf(location), value: keyOf(location) }));
    const copy = (key: string) => {
      form.copy(saved.find((location) => keyOf(location) === key)!);
      redraw();
    };
    return html`<div class="raybaum-field">
        ${label('copyFrom', false)}${select('copyFrom', options, form.sourceKey, copy)}
      </div>
      <p class="raybaum-or">${t('or')}</p>`;
  }

  return html`<div class="raybaum-fields">
    ${saved.length ? copyFrom() : nothing}${fieldsOf(form.provider).map(row)}
  </div>`;
}

function label(field: string, required: boolean): TemplateResult {
  const mark = required ? html`<span class="raybaum-required" aria-hidden="true">*</span>` : nothing;
  return html`<label id="${idOf(field)}-label" for=${idOf(field)}>${t(field)}${mark}</label>`;
}

function input(
  field: AddressField,
  value: string,
  set: (value: string) => void,
  isInvalid: boolean,
): TemplateResult {
  return html`<input
    id=${idOf(field)}
    class="std-input"
    autocomplete=${autocompletes[field] ?? 'off'}
    aria-required=${isRequired(field)}
    aria-invalid=${isInvalid}
    aria-describedby="${idOf(field)}-error"
    .value=${live(value)}
    @input=${(event: Event) => set((event.target as HTMLInputElement).value)}
  />`;
}

function select(
  field: string,
  options: readonly SelectOption[],
  value: string,
  set: (value: string) => void,
  isInvalid = false,
): TemplateResult {
  return html`<vx-raybaum-select
    field=${idOf(field)}
    .options=${options}
    .value=${value}
    .isInvalid=${isInvalid}
    .isRequired=${isRequired(field as AddressField)}
    @onSelectBoxUpdate=${({ detail }: CustomEvent<SelectOption>) => set(detail.value)}
  ></vx-raybaum-select>`;
}
