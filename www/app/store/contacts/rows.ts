import type { ContactFull, ContactLite, ContactRow } from './types.ts';
import type { LoadContacts } from '../datastore.ts';

export type ContactTable = 'corp_contacts' | 'device_contacts';

/** The version of the stored directory from which on it holds the lite records too. */
export const WITH_LITE = 2;

/** A contact that was stored without its lite record is the full record itself. */
export type StoredContact = ContactRow | (ContactFull & { liteContact?: undefined });

export function rowsFrom(full: readonly ContactFull[], lite?: readonly ContactLite[]): StoredContact[] {
  if (!lite) return [...full];
  return lite.map((liteContact, index) => ({ id: liteContact.id, value: full[index]!, liteContact }));
}

/** Makes rows of full records with their lite ones, or takes rows that are ready. */
export function rowsToStore(
  contacts: readonly ContactFull[] | readonly ContactRow[],
  lite?: readonly ContactLite[],
  areRows = false,
): StoredContact[] {
  return areRows ? (contacts as ContactRow[]).map(withId) : rowsFrom(contacts as ContactFull[], lite);
}

/** Rows of the directory file may lack the id that stands in their records. */
function withId(row: ContactRow): ContactRow {
  return { ...row, id: row.id ?? row.value?.id ?? row.liteContact?.id };
}

export function fullContact(row: StoredContact): ContactFull {
  return row.liteContact ? row.value : (row as ContactFull);
}

/** Hands the contact out: as its lite record when that is up to date, else as the full one. */
export function handOut(row: StoredContact, [onFull, onLite]: Parameters<LoadContacts>): void {
  if (row.liteContact && onLite && isCurrent(row)) onLite(row.liteContact);
  else onFull(fullContact(row));
}

/** Whether the lite record has all that is needed now. Earlier versions stored less. */
export function isCurrent({ value, liteContact }: ContactRow): boolean {
  liteContact.departmentName ||= departmentOf(value);
  if (liteContact._isPersonal) return true;
  return Boolean(liteContact.unpublishedNumbers && (liteContact.ferrunGuid || !value.ferrunGuid));
}

export function departmentOf({ accountAdditionalInfoList }: ContactFull): string {
  const attributes = accountAdditionalInfoList?.accountAdditionalInfo ?? [];
  return attributes.find(({ attributeName }) => attributeName === 'department')?.attributeValue ?? '';
}
