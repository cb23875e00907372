import { tokenStore } from '../token-store.ts';
import { asKey, keyedRows, one, parsed } from './rows.ts';
import { change } from './run.ts';

export const tokens = tokenStore(keyedRows, {
  async getWZChatDataByConvId(id) {
    const [value] = parsed('wz_conversations', (await one('wz_conversations', id))?.value);
    return value === undefined ? {} : { value };
  },
  updateWZChatData: (id, conversation) =>
    change([['UPDATE wz_conversations SET value=? WHERE key=?', JSON.stringify(conversation), asKey(id)]]),
});
