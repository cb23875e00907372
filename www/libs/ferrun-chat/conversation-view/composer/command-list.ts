import { html } from 'lit';
import type { ChatCommand } from '../../../ferrun-sdk.bundle/chat/records.ts';
import { log } from '../../services/log.ts';
import { t, translations } from '../../services/texts.ts';
import { caretIn, insert } from '../../ui-kit/mentions/caret.ts';
import { wordEnd } from '../../ui-kit/mentions/query.ts';
import { Typeahead } from '../../ui-kit/typeahead.ts';
import type { View } from '../state.ts';
import { parametersOf, type Parameter } from './arguments.ts';
import { getCommands } from './commands.ts';

/** The list that follows the composer's first word while that begins with "/". */
export function commandList(view: View, field: HTMLElement): Typeahead<ChatCommand> {
  const { signal } = view;
  const typedOf = (command: ChatCommand) => parametersOf(command, view.id).filter(({ hidden }) => !hidden);

  function enterCommand(command: ChatCommand): void {
    const required = typedOf(command).filter((parameter) => parameter.required);
    getSelection()?.selectAllChildren(field);
    insert([`/${command.commandId}`, ...required.map(({ parameterId }) => parameterId)].join(' '));
  }

  function checkForCommands(): void {
    const { config, isOffline } = view;
    const isOff = config?.hideCommands || config?.smsMode || isOffline;
    const word = isOff ? undefined : commandWord(field);
    if (word === undefined) return list.close();
    void list.offer(
      getCommands(view, word).catch(log.failure('chat.component.getCommands(): Error failed to load')),
      ({ commandId }) => commandId.startsWith(word),
    );
  }

  const row = (command: ChatCommand) => commandRow(command, typedOf(command));
  const idOf = ({ commandId }: ChatCommand) => commandId;
  const list = new Typeahead(
    { field, label: () => t('wz_chat.commandList'), row, idOf, choose: enterCommand },
    signal,
  );
  field.addEventListener('input', checkForCommands, { signal });
  document.addEventListener('selectionchange', () => commandWord(field) ?? list.close(), { signal });
  return list;
}

/** What follows the "/" at the very start, while the caret is in that word. */
function commandWord(field: HTMLElement): string | undefined {
  const caret = caretIn(field);
  if (!caret?.node.data.startsWith('/')) return undefined;
  const word = /^\/([^\s@]*)$/.exec(caret.node.data.slice(0, wordEnd(caret.node.data, caret.offset)))?.[1];
  const first = document.createTreeWalker(field, NodeFilter.SHOW_TEXT).nextNode();
  return first === caret.node ? word : undefined;
}

function commandRow({ commandId, accountId, description }: ChatCommand, parameters: Parameter[]) {
  const own = `wz_chat.systemCommands.${commandId}.description`;
  const parameter = ({ parameterId, required }: Parameter) =>
    required ? html`&nbsp;<b>[${parameterId}]</b>` : `\u00a0[${parameterId}]`;
  return html`<div class="suggestion-lines">
    <p><b>/${commandId}</b>${parameters.map(parameter)}</p>
    <p class="suggestion-detail">${accountId === '*' && translations.has(own) ? t(own) : description}</p>
  </div>`;
}
