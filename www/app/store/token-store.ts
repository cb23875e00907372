import { newQueue } from '../core/utils/waiting.ts';
import { seal, unseal } from './at-rest.ts';
import type { KeyedRow, ListStore, StoreName, TokenStore } from './datastore.ts';

/** How a back end reads and writes the stores that hold values under keys. */
export interface KeyedRows {
  all(name: StoreName): Promise<KeyedRow[]>;
  put(name: StoreName, row: KeyedRow): Promise<void>;
  replaceAll(name: StoreName, rows: readonly KeyedRow[]): Promise<void>;
  remove(name: StoreName, keys: readonly string[]): Promise<void>;
  empty(name: StoreName): Promise<void>;
}

/** The key of the row that holds an access token, sealed. */
const TOKEN = 'token';

/** The operations on stores with a token among their rows. `own` has what the back end does differently. */
export function tokenStore(
  rows: KeyedRows,
  own: Pick<TokenStore, 'getWZChatDataByConvId' | 'updateWZChatData'>,
): TokenStore {
  return inOrder<TokenStore>({
    replaceDavavaServer: (value) => rows.put('davava_data', { key: 'server', value }),
    replaceDavavaToken: async (token) => rows.put('davava_data', await tokenRow(token)),
    getDavavaData: async () => asRecord(await rows.all('davava_data')),
    populateDavavaData: async ({ server, token }) =>
      rows.replaceAll('davava_data', [{ key: 'server', value: server }, await tokenRow(token)]),
    clearDavavaData: () => rows.empty('davava_data'),

    getWZChatData: async () => asRecord(await rows.all('wz_conversations')),
    addWZChatToken: async (token) => rows.put('wz_conversations', await tokenRow(token)),
    addWZChatData: (value) => rows.put('wz_conversations', { key: value.conversationId, value }),
    deleteWZChatData: (id) => rows.remove('wz_conversations', [id]),
    deleteAllWZChatData: () => rows.empty('wz_conversations'),
    ...own,
  });
}

export function pspStore(
  rows: KeyedRows,
): Pick<ListStore, Extract<keyof ListStore, `${string}Psp${string}`>> {
  return {
    replacePspClaim: (value) => rows.put('psp_data', { key: 'claim', value }),
    replacePspBypassClaim: (value) => rows.put('psp_data', { key: 'bypassClaim', value }),
    getPspData: async () => asRecord(await rows.all('psp_data')),
    populatePspData: (data) =>
      rows.replaceAll(
        'psp_data',
        Object.entries(data).map(([key, value]) => ({ key, value })),
      ),
    clearPspData: () => rows.empty('psp_data'),
  };
}

function inOrder<Operations extends object>(unordered: Operations): Operations {
  const inTurn = newQueue();
  const ordered = Object.entries(unordered).map(([name, operation]) => [
    name,
    (...values: unknown[]) => inTurn(() => operation(...values)),
  ]);
  return Object.fromEntries(ordered);
}

async function tokenRow(token: unknown): Promise<KeyedRow> {
  return { key: TOKEN, value: await seal(token) };
}

async function asRecord(rows: readonly KeyedRow[]): Promise<Record<string, unknown>> {
  const values = Object.fromEntries(rows.map(({ key, value }) => [key, value]));
  if (TOKEN in values) values[TOKEN] = await unseal(values[TOKEN]);
  return values;
}
