import type { View } from '../state.ts';

/** What waits in a composer to be sent, besides its text. */
interface Waiting {
  files?: readonly File[];
  voice?: Blob;
  video?: Blob;
}

/** What was left in each conversation. No store takes files: they wait as long as the page lives. */
const waiting = new Map<string, Waiting>();

/** Keeps something for the user's return to the conversation, as their text is kept. */
export function leaveBehind({ config }: View, conversationId: string, what: Waiting): void {
  if (!config?.saveInput || !conversationId) return;
  const { files = [], ...rest } = waiting.get(conversationId) ?? {};
  waiting.set(conversationId, { ...rest, ...what, files: [...files, ...(what.files ?? [])] });
}

export const countLeftBehind = (): number =>
  [...waiting.values()].reduce(
    (sum, { files = [], voice, video }) =>
      sum + files.length + Number(Boolean(voice)) + Number(Boolean(video)),
    0,
  );

export function collect(conversationId: string): Waiting {
  const found = waiting.get(conversationId) ?? {};
  waiting.delete(conversationId);
  return found;
}
