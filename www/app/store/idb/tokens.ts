import type { KeyedRow } from '../datastore.ts';
import { tokenStore } from '../token-store.ts';
import { keyedRows, one, put } from './rows.ts';

export const tokens = tokenStore(keyedRows, {
  getWZChatDataByConvId: async (id) => (await one<KeyedRow>('wz_conversations', id)) ?? null,
  updateWZChatData: (key, value) => put('wz_conversations', { key, value }),
});
