import { build } from '../core/build.ts';
import { keep } from '../store/keep.ts';
import { STORAGE } from '../store/storage.ts';
import { chatTypingRecord, logFailure } from './state.ts';

/** Where the chat library keeps those of the cloud's conversations, for as long as the tab lives. */
const CLOUD_DRAFTS = 'wzComponentChatInputs';

/** What the user has written in both kinds of chat and not sent. */
export interface ChatDrafts {
  server: [convId: number, text: string][];
  cloud: string | null;
}

/** Settles once the texts of before are back: what is stored sooner would take their place. */
let restoring = Promise.resolve();

/** A shell may be ended whenever it is paused. A browser's tabs share the database, and keep theirs to themselves. */
export function keepDrafts(): void {
  if (build.browser) return;
  const store = () =>
    keep('ChatDrafts', { server: [...chatTypingRecord], cloud: sessionStorage.getItem(CLOUD_DRAFTS) });
  void restoring.then(() => void store());
}

/** A notice may open its conversation at once: they are there before the history. */
export function restoreDrafts(): Promise<void> {
  return (restoring = restore().catch(logFailure('The unsent texts were not read')));
}

/** What has been written since the page began is newer. */
async function restore(): Promise<void> {
  const { server = [], cloud } = (await STORAGE.getChatDrafts()) ?? {};
  for (const [convId, text] of server) if (!chatTypingRecord.has(convId)) chatTypingRecord.set(convId, text);
  if (cloud && !sessionStorage.getItem(CLOUD_DRAFTS)) sessionStorage.setItem(CLOUD_DRAFTS, cloud);
}
