import { newQueue, seal, unseal } from '../at-rest.ts';
import type { KeyedRow, StoreName, TokenStore } from '../datastore.ts';
import { all, empty, one, put, remove, replaceAll } from './rows.ts';

/** The row that holds an access token, sealed. */
const TOKEN = 'token';

const operations: TokenStore = {
  replaceDavavaServer: (value) => put('davava_data', { key: 'server', value }),
  replaceDavavaToken: async (token) => put('davava_data', await tokenRow(token)),
  getDavavaData: () => record('davava_data'),
  populateDavavaData: async ({ server, token }) =>
    replaceAll('davava_data', [{ key: 'server', value: server }, await tokenRow(token)]),
  clearDavavaData: () => empty('davava_data'),

  getWZChatData: () => record('wz_conversations'),
  getWZChatDataByConvId: async (id) => (await one<KeyedRow>('wz_conversations', id)) ?? null,
  addWZChatToken: async (token) => put('wz_conversations', await tokenRow(token)),
  addWZChatData: (value) => put('wz_conversations', { key: value.conversationId, value }),
  updateWZChatData: (key, value) => put('wz_conversations', { key, value }),
  deleteWZChatData: (id) => remove('wz_conversations', [id]),
  deleteAllWZChatData: () => empty('wz_conversations'),
};

/** Stores with a token among their rows. */
export const tokens = inOrder(operations);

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

async function record(name: StoreName): Promise<Record<string, any>> {
  const rows = await all<KeyedRow>(name);
  const values = Object.fromEntries(rows.map(({ key, value }) => [key, value]));
  if (TOKEN in values) values[TOKEN] = await unseal(values[TOKEN]);
  return values;
}
