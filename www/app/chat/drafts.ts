import { build } from '../core/build.ts';
import { keep } from '../store/keep.ts';
import { STORAGE } from '../store/storage.ts';
import { chat, chatTypingRecord } from './state.ts';

/** Where the chat library keeps those of the cloud's conversations, for as long as the tab lives. */
const CLOUD_DRAFTS = 'wzComponentChatInputs';

/** What the user has written in both kinds of chat and not sent. */
export interface ChatDrafts {
  server: [convId: number, text: string][];
  cloud: string | null;
}

/** A shell may be ended whenever it is paused. A browser's tabs share the database, and keep theirs to themselves. */
export function keepDrafts(): void {
  if (build.browser) return;
  void keep('ChatDrafts', { server: [...chatTypingRecord], cloud: sessionStorage.getItem(CLOUD_DRAFTS) });
}

/** What has been written since the page began is newer. */
export async function restoreDrafts(): Promise<void> {
  const { server = [], cloud } = (await STORAGE.getChatDrafts()) ?? {};
  for (const [convId, text] of server)
    if (chat.conversations.has(convId) && !chatTypingRecord.has(convId)) chatTypingRecord.set(convId, text);
  if (cloud && !sessionStorage.getItem(CLOUD_DRAFTS)) sessionStorage.setItem(CLOUD_DRAFTS, cloud);
}
