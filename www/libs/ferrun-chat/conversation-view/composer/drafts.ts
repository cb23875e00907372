import { isPlainObject } from 'es-toolkit';
import { readStored, writeStored } from '../../helpers/stored.ts';
import type { Edit } from '../../message-item/view.ts';
import type { Cite } from '../../records/message.ts';
import type { View } from '../state.ts';

export interface Draft {
  input: string;
  quote?: Cite | undefined;
  edit?: Edit | undefined;
}

type Drafts = Record<string, Draft>;

const key = 'wzComponentChatInputs';

/** What a full store has refused. It lasts as long as the page. */
let unstored: Drafts | undefined;

function read(): Drafts {
  const stored = unstored ?? readStored('sessionStorage', key);
  return isPlainObject(stored) ? stored : {};
}

function write(view: View, drafts: Drafts): void {
  unstored = writeStored('sessionStorage', key, drafts) ? undefined : drafts;
  view.emit('onInputSaved', structuredClone(drafts));
}

const isCite = (quote?: Cite) =>
  [quote?.messageId, quote?.createdBy, quote?.body].every((field) => typeof field === 'string');

const isEdit = (edit?: Edit) => [edit?.send, edit?.text].every((field) => typeof field === 'string');

/** Stores a conversation's draft. An empty one removes what was stored. */
export function saveTextInput(view: View, conversationId: string, draft: Draft): void {
  if (!view.config?.saveInput || !conversationId) return;
  const { [conversationId]: before, ...others } = read();
  if (draft.input.trim() || draft.quote || draft.edit) write(view, { ...others, [conversationId]: draft });
  else if (before) write(view, others);
}

/** Takes a conversation's draft out of the store. */
export function restoreTextInput(view: View, conversationId: string): Draft | undefined {
  const { [conversationId]: draft, ...others } = read();
  if (!view.config?.saveInput || !draft) return undefined;
  write(view, others);
  return {
    input: typeof draft.input === 'string' ? draft.input : '',
    quote: isCite(draft.quote) ? draft.quote : undefined,
    edit: isEdit(draft.edit) ? draft.edit : undefined,
  };
}
