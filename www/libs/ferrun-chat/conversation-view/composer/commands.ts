import type { ChatCommand } from '../../../ferrun-sdk.bundle/chat/records.ts';
import { itemsOf } from '../../records/message.ts';
import { log } from '../../services/log.ts';
import { statusOf } from '../../services/retry.ts';
import { getSdkConfig } from '../../services/sdk-config.ts';
import type { View } from '../state.ts';
import { argumentsOf, commandIdOf, parametersOf } from './arguments.ts';

/** "NoMatch": the text is an ordinary message. */
export type CommandResult = 'Success' | 'Failure' | 'NoMatch';

const streamOnlyCommands = ['invite', 'join', 'kick', 'leave', 'rename'];
const hiddenCommands = ['join', 'kick', 'leave', 'rename', 'who'];
const timeLimit = 30_000;

const isHidden = ({ config }: View, id: string) =>
  hiddenCommands.includes(id) || Boolean(config?.hiddenCommands?.includes(id));

/** The commands that the shown conversation offers. */
export async function getCommands(view: View, query: string): Promise<ChatCommand[]> {
  const $search = encodeURIComponent(query.replace(/\p{Surrogate}/gu, ''));
  await view.services.session.whenSignedIn();
  const page = await view.services.hub.chat.getCommands({
    options: { query: { $skip: 0, $top: 20, $search } },
  });
  const isOffered = ({ commandId }: ChatCommand) =>
    !isHidden(view, commandId) &&
    (view.currentConversation.stream || !streamOnlyCommands.includes(commandId));
  return itemsOf(page).filter(isOffered);
}

/** Runs a text that begins with "/". It never rejects. */
export async function sendCommand(view: View, text: string, conversationId: string): Promise<CommandResult> {
  const where = 'chat.component.sendCommand()';
  const { hub, session } = view.services;
  const commandId = commandIdOf(text);
  if (!commandId || isHidden(view, commandId)) return 'NoMatch';
  let command: ChatCommand;
  try {
    await session.whenSignedIn();
    command = await hub.chat.getCommand({ commandId });
  } catch (error) {
    if (statusOf(error) === 404) return 'NoMatch';
    log.error(`${where}: Error unknown commandId ${commandId}`, error);
    return 'Failure';
  }

  const kind = command.referenceCommandId === 'workflow' ? 'workflow command' : 'command';
  try {
    const request = requestFor(
      { ...command, commandId },
      argumentsOf(text, parametersOf(command, conversationId)),
    );
    let answer = await post(request);
    if (answer.status === 401) {
      log.error(`${where}: Error 401 (attempt refresh) sending ${kind}`, commandId);
      await session.refreshToken();
      answer = await post(request);
    }
    if (!answer.ok) throw new Error(`Status ${answer.status}`);
  } catch (error) {
    log.error(`${where}: Error sending ${kind}`, commandId, error);
    return 'Failure';
  }
  log.info(`${where}..sent`, commandId);
  return 'Success';
}

interface CommandRequest {
  service: string;
  path: string;
  body: object;
}

function requestFor(command: ChatCommand, inputs: object): CommandRequest {
  if (command.referenceCommandId !== 'workflow')
    return { service: 'chat', path: `/commands/${command.commandId}`, body: inputs };
  const activity = command.referenceCommandParameters?.find(
    ({ parameterId }) => parameterId === 'workflow',
  )?.value;
  // No escape keeps dots from being read as a step up.
  if (!activity || /^\.\.?$/.test(activity)) throw new Error('The command names no activity');
  return {
    service: 'workflow',
    path: `/activities/${encodeURIComponent(activity)}/workers`,
    body: { inputs },
  };
}

async function post({ service, path, body }: CommandRequest): Promise<Response> {
  const config = getSdkConfig();
  // From the store: the host renews the token without telling the library.
  const token = await config.authentication.getToken();
  return fetch(config.createServiceUrl({ service, version: '2017-09-01' }) + path, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', Authorization: token?.access_token ?? '' },
    body: JSON.stringify(body),
    redirect: 'error',
    signal: AbortSignal.timeout(timeLimit),
  });
}
