import type { Icon } from '../../views/widgets/icon.ts';
import type { Person } from '../records.ts';

/** One of a contact's numbers, addresses or groups, or a heading above them. */
export interface ContactInformationItem {
  /** 0 heading, 1 phone number, 2 e-mail address, 3 chat address, 4 group. */
  type: 0 | 1 | 2 | 3 | 4;
  data?: unknown;
  /** Under this key a search has marked what matched. */
  identifier?: string;
  name?: string | null;
  address?: string | null;
  button?: { text: string; image: Icon; action: () => void } | null;
  /** What is dialled before the extensions of the contact's node, and how it is shown. */
  pni?: { number: string; bracketed: string };
  unpublished?: boolean;
}

export interface ContactInformation {
  item: ContactInformationItem;
  contact: Person | null;
}
