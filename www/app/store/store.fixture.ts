import { replaceSettings } from '../core/settings/tree.ts';
import { user as known } from '../server/user/state.ts';
import type { ChatMessage } from './datastore.ts';

export function signIn(server: string, user: string, contactID?: string): void {
  known.account = contactID ? { contactID } : {};
  replaceSettings({
    accounts: { name_of_account: { zam: { server_ip: { value: server }, user_name: { value: user } } } },
  });
}

export const message = (_id: string, convId: number, more: Partial<ChatMessage> = {}): ChatMessage => ({
  _id,
  messageId: _id,
  convId,
  from: 'ann',
  _messageType: 'msg',
  ...more,
});
