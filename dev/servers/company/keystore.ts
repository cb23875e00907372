import type { Company } from './company.ts';
import { notify } from './notify.ts';
import type { Person } from './people.ts';

/** An entry that a person's clients store on the server. The administrator may set `index` and `editable`. */
export interface KeystoreEntry {
  key: string;
  value: string;
  /** -1 means none. */
  index: number;
  editable: boolean;
}

type Keystore = Map<string, KeystoreEntry>;

/** Adds or changes an entry, and tells the person's clients. */
export function keepEntry(
  company: Company,
  person: Person,
  keystore: Keystore,
  entry: Partial<KeystoreEntry> & { key: string },
): void {
  const known = keystore.get(entry.key);
  keystore.set(entry.key, { value: '', index: -1, editable: true, ...known, ...entry });
  notify(company, person, known ? 2026 : 2025, { key: entry.key });
}

/** The shortcuts of somebody who has used the home page for a while. The administrator has added the last one. */
export function seedShortcuts(colleagues: readonly Person[]): Keystore {
  const values = [
    ...colleagues.slice(0, 4).map(({ id }) => ({ type: 1, contactId: id })),
    // The group has been renamed since, by a client that left this as it was.
    { type2: 4, version: 2, groupId: 7, group: { id: 7, name: 'Team', type: 'SUBSCRIBER' } },
    { type: 2, name: 'Taxi', phone: '+49305550123' },
    { type: 0, name: 'Handbook', address: 'https://handbook.uc.test/' },
    { type: 2, name: 'Help desk', phone: '2900' },
  ];
  const entries = values.map((value, index) => {
    const editable = index < values.length - 1;
    const text = JSON.stringify({ version: 1, index, ...value });
    return {
      key: `${1_767_600_000_000 + index}.5_shortcut`,
      value: text,
      index: editable ? -1 : index,
      editable,
    };
  });
  const marker = { key: 'local_shortcut', value: '{"type":"synced","version":1}', index: -1, editable: true };
  return new Map([marker, ...entries].map((entry) => [entry.key, entry]));
}
