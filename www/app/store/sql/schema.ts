import { LOG } from '../../core/log.ts';
import type { StoreName } from '../datastore.ts';
import { TAG, type Exec } from './run.ts';

interface Table {
  /** The columns with their types. A column without a type keeps a value as it was given. */
  columns: Record<string, string>;
  /** The columns that tell one row from another. */
  key: readonly string[];
  indexes?: readonly string[];
}

const contacts: Table = { columns: { id: 'TEXT', value: 'TEXT', liteContact: 'TEXT' }, key: ['id'] };
const keyed: Table = { columns: { key: 'TEXT', value: 'TEXT' }, key: ['key'] };

/** The tables. SQL knows no case in names: "whiteList_members" is the table "whitelist_members". */
export const tables: Record<StoreName, Table> = {
  general_store: {
    columns: { id: 'INTEGER', additionalId: 'INTEGER', value: '' },
    key: ['id', 'additionalId'],
  },
  corp_contacts: contacts,
  device_contacts: contacts,
  call_history: { columns: { type: 'TEXT', message: 'TEXT' }, key: ['type'] },
  voicemails: { columns: { recordingId: 'TEXT', message: 'TEXT' }, key: ['recordingId'] },
  group_members: { columns: { groupId: 'INTEGER', contacts: 'TEXT' }, key: ['groupId'] },
  contact_status: keyed,
  image_cache: { columns: { hash: 'TEXT', dataurl: 'TEXT', lastsavetime: 'INTEGER' }, key: ['hash'] },
  whiteList_members: {
    columns: { contactLogin: 'TEXT', readFlag: 'INTEGER', time: 'INTEGER' },
    key: ['contactLogin'],
  },
  shortcuts: keyed,
  channels: { columns: { id: 'TEXT', category: 'INTEGER', binder: 'TEXT' }, key: ['id'] },
  categories: { columns: { id: 'INTEGER', name: 'TEXT' }, key: ['id'] },
  davava_data: keyed,
  psp_data: keyed,
  wz_conversations: keyed,
  chat_history: {
    columns: {
      id: 'TEXT',
      seqno: 'INTEGER',
      roomId: '',
      convId: 'INTEGER',
      msgfrom: 'TEXT',
      message: 'TEXT',
      participants: 'TEXT',
      readFlag: 'INTEGER',
      messageId: 'TEXT',
      deliveryStatus: 'TEXT',
    },
    key: ['seqno'],
    indexes: ['convId, id', 'id', 'messageId'],
  },
  chat_conversations: {
    columns: { id: 'INTEGER', participants: 'TEXT', corrId: '', roomIds: 'TEXT' },
    key: ['id'],
  },
};

/** Creates the tables and columns that a new or older database lacks. The others keep their rows. */
export function createTables(exec: Exec, then: () => void = () => {}): void {
  getTableData(exec, (present) => {
    for (const [name, table] of Object.entries(tables)) {
      const columns = present.get(name.toLowerCase());
      const needed = columns ? additions(name, table, columns) : [creation(name, table)];
      for (const sql of [...needed, ...indexing(name, table)]) exec([sql]);
    }
    then();
  });
}

function creation(name: string, { columns, key }: Table): string {
  const declared = Object.entries(columns).map(
    ([column, type]) => `${column} ${type}${key.includes(column) ? ' NOT NULL' : ''}`,
  );
  return `CREATE TABLE IF NOT EXISTS ${name} (${declared.join(', ')}, PRIMARY KEY (${key.join(', ')}))`;
}

function additions(name: string, { columns }: Table, present: readonly string[]): string[] {
  const missing = Object.entries(columns).filter(([column]) => !present.includes(column.toLowerCase()));
  return missing.map(([column, type]) => `ALTER TABLE ${name} ADD COLUMN ${column} ${type}`);
}

function indexing(name: string, { indexes = [] }: Table): string[] {
  const nameFor = (columns: string) => `${name}_by_${columns.replaceAll(', ', '_')}`;
  return indexes.map((columns) => `CREATE INDEX IF NOT EXISTS ${nameFor(columns)} ON ${name} (${columns})`);
}

/** The columns of each table, all names in lower case. A web view's own store shows no more than its catalogue. */
function getTableData(exec: Exec, then: (tables: Map<string, string[]>) => void): void {
  exec([`SELECT name, sql FROM sqlite_master WHERE type='table'`], (rows) => {
    const own = rows.filter(({ name }) => !/^(sqlite)?_/.test(name));
    LOG.d(TAG, `getTableData << tables exist with the names ${own.map(({ name }) => name)}`);
    then(new Map(own.map(({ name, sql }) => [name.toLowerCase(), columnsIn(sql)])));
  });
}

function columnsIn(creation: string): string[] {
  const pieces = creation.slice(creation.indexOf('(')).toLowerCase().split(',');
  return pieces.flatMap((piece) => /\w+/.exec(piece) ?? []);
}
