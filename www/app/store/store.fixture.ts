import { replaceSettings } from '../core/settings/tree.ts';
import type { ChatMessage } from './datastore.ts';

export const signIn = (server: string, user: string) =>
  replaceSettings({
    accounts: { name_of_account: { zam: { server_ip: { value: server }, user_name: { value: user } } } },
  });

export const message = (_id: string, convId: number, more: Partial<ChatMessage> = {}): ChatMessage => ({
  _id,
  messageId: _id,
  convId,
  from: 'ann',
  _messageType: 'msg',
  ...more,
});
