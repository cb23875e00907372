import { CHATMODEL } from '../../chat/index.ts';
import { isDesktopHost } from '../../core/bridge/shell.ts';
import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { DEPLOYU } from '../../deploy/deployu.ts';
import { CALLTHROUGH_HANDLER } from '../../calls/dial/callthrough.ts';
import { CALLS } from '../../calls/index.ts';
import { PRESENCE } from '../../presence/index.ts';
import { settings } from '../../core/settings/tree.ts';
import { forgetAnswers } from '../../server/ahead.ts';
import type { ServerMessage } from '../../server/socket/messages.ts';
import { handleNotification } from './notifications.ts';
import { run } from './run.ts';

type Receiver = (message: ServerMessage) => unknown;

/** Who takes what each of the server's services sends. */
const receivers: Record<string, Receiver> = {
  chat: (message) => {
    if (message.service !== 'storedMessage') return CHATMODEL.onWspNotification(message);
    // The device's own part has kept messages, and hands them over one by one.
    return CHATMODEL.pullFromBackground(handlePushMessage);
  },
  pres: (message) => PRESENCE.handleMessage(message),
  notif: handleNotification,
  callNotif: (message) => CALLS.handleCallNotification(message),
  connectResp: () => {},
  createResp: () => {},
  extNotif: ({ message }) => loadConfiguration(message?.configFileID),
  wsp: ({ configFileID }) => loadConfiguration(configFileID),
  fmc: ({ service, message }) => {
    switch (service?.toLowerCase()) {
      case 'callthroughsuccessresponse':
        return CALLTHROUGH_HANDLER.handleCallthroughSuccess(message);
      case 'callthroughfailureresponse':
        return CALLTHROUGH_HANDLER.handleCallthroughFailure(message);
      case 'callthroughinprogressevent':
        return CALLTHROUGH_HANDLER.handleCallthroughProgess(message);
    }
  },
};

/** Sources whose messages come in great numbers. Their model logs what matters. */
const QUIET = ['chat', 'callNotif'];

/** Takes every message of the session's. */
export function handleWSPMessage(message: ServerMessage): void {
  const source = String(message.source);
  const receiver = Object.hasOwn(receivers, source) ? receivers[source] : undefined;
  if (!QUIET.includes(source)) logMessage(source, message);
  if (source === 'notif') forgetAnswers();
  if (receiver) run(`${source} message`, () => receiver(message));
  else kivo.log(`Unknown source ${source}`);
}

/** Takes a message that came outside the session. Anybody can send a push, so it may only bring chat. */
export function handlePushMessage(message: ServerMessage): void {
  if (message.source === 'chat') handleWSPMessage(message);
  else LOG.w('model', `A push brought a message of source ${message.source}`);
}

function loadConfiguration(version?: number | string): void {
  if (Number(version)) DEPLOYU.handleNotification(Number(version));
}

/** After each login hundreds of messages come at once: their text is made only when it will be written. */
function logMessage(source: string, message: ServerMessage): void {
  const isWritten = (settings.logLevel ?? LOG.DEFAULT_LEVEL) & 4;
  if (isWritten && (!build.ios || isDesktopHost())) LOG.i(`WSP_${source}`, LOG.stringifyRedacted(message));
}
