import type { ChatCommand } from '../../../ferrun-sdk.bundle/chat/records.ts';

export interface Parameter {
  parameterId: string;
  required: boolean;
  /** The user doesn't type it: it has its value already. */
  hidden: boolean;
  value: string | undefined;
}

/** The command that a text names; empty where it names none. */
export const commandIdOf = (text: string): string => /^\/([\w+-]*)/.exec(text)?.[1] ?? '';

/** In the order in which they are typed: the required ones first. */
export function parametersOf(command: ChatCommand, conversationId: string): Parameter[] {
  const parameters = (command.parameters ?? []).map(({ parameterId, required = false, value }) => {
    const preset =
      command.referenceCommandParameters?.find((each) => each.parameterId === parameterId) ??
      (parameterId.toLowerCase() === 'conversationid' ? { value: conversationId } : undefined);
    return { parameterId, required, hidden: Boolean(preset), value: preset?.value ?? value };
  });
  return parameters.sort((a, b) => Number(b.required) - Number(a.required));
}

/** Splits at blanks outside double quotes. A group that is never closed is dropped. */
function commandArgs2Array(text: string): string[] {
  const all: string[] = [];
  let group: string | undefined;
  for (const piece of text.split(' ')) {
    if (group === undefined && (/^"[^"]*"$/.test(piece) || !/^"|"$/.test(piece))) {
      if (piece) all.push(piece);
      continue;
    }
    group = group === undefined ? piece : `${group} ${piece}`;
    if (!/[^\\]"$/.test(group)) continue;
    all.push(group.replaceAll('\\', ''));
    group = undefined;
  }
  return all;
}

/** Each parameter's value. A mention gives the bare id of its user. */
export function argumentsOf(text: string, parameters: Parameter[]): Record<string, string | undefined> {
  const typed = commandArgs2Array(/\s(.*)/.exec(text)?.[1]?.trim() ?? '');
  const next = () =>
    typed
      .shift()
      ?.replace(/^"(.*)"$/, '$1')
      .replace(/^@/, '');
  return Object.fromEntries(
    parameters.map(({ parameterId, hidden, value }) => [parameterId, hidden ? value : (next() ?? value)]),
  );
}
