import { removeTrailingNewLine } from '../../helpers/texts.ts';
import { contentTypes } from '../../records/content-types.ts';
import { errorString } from '../../records/message-utils.ts';
import { localErrorId, type Cite } from '../../records/message.ts';
import { log } from '../../services/log.ts';
import type { OutboxEvent } from '../../services/outbox.ts';
import { t } from '../../services/texts.ts';
import { sendCommand, type CommandResult } from '../composer/commands.ts';
import type { Draft } from '../composer/drafts.ts';
import { sendAttachments } from '../files/uploading.ts';
import { setMessages } from '../list/messages.ts';
import { goToLatest } from '../list/search-and-jump.ts';
import { markRead } from '../live/reading.ts';
import type { View } from '../state.ts';
import { parseMessage, type Content } from './compose.ts';

const outputs = {
  attempted: 'onMessageSendAttempt',
  succeeded: 'onMessageSendSuccess',
  failed: 'onMessageSendFail',
} as const;

/** Typed alone, these words aren't sent: they help to find faults. */
const keywords = new Map<string, (view: View) => void>([
  ['\\qz-trace-mode\\', () => (log.isDebug = true)],
  ['\\qz-faults\\', showRecentErrors],
]);

/** For sends whose failure needs no handling: the message itself shows it, and offers to try again. */
const shownOnMessage = () => {};

/** Whether a message waits for the network or, where the page started without one, for the sign-in after its return. */
function waitsOffline({ isOffline, offlineSendingEnabled, indexDbEnabled, services }: View) {
  return { isPending: isOffline ? offlineSendingEnabled : indexDbEnabled && services.session.isSigningIn };
}

/** Sends a message. All that leaves the view goes through here. Rejects when the message stays behind as failed. */
export async function sendMessage(view: View, content: Content, conversationId = view.id): Promise<void> {
  const { outbox, session } = view.services;
  if (!conversationId || !(session.userId || (await session.knowsUser()))) {
    const problem = 'chat.component.sendMessage(): Unable to send message since chat is not yet loaded';
    log.error(problem);
    throw new Error(problem);
  }
  if (conversationId === view.id) {
    void goToLatest(view);
    view.scrolling.scrollToBottom();
  }
  await outbox.send(outbox.draft(conversationId, content), waitsOffline(view));
}

/** Sends what the composer holds, to the conversation that is shown now. */
export async function sendTypedMessage(view: View): Promise<void> {
  const { id, composer } = view;
  const { text: typed, quote } = composer;
  if (!id || !(typed.trim() || composer.hasUploads)) return;
  log.debug('chat.component.sendTypedMessage()');
  const uploads = composer.takeUploads();
  composer.clear();
  // Removes the draft that was saved if the page was hidden meanwhile.
  composer.save();
  // Files without words can answer a message, too.
  const words = typed.trim()
    ? await wordsOf(view, { input: typed, quote }, id)
    : quote && parseMessage('', quote);
  const sending = words && sendMessage(view, words, id).catch(shownOnMessage);
  await (uploads.length ? sendAttachments(view, id, uploads, sending) : sending);
}

/** The message that a typed text makes. Undefined when it was a command, or has gone back into the composer. */
async function wordsOf(view: View, draft: Draft, conversationId: string): Promise<Content | undefined> {
  const { composer, sendOverride } = view;
  const { input, quote } = draft;
  if (keywords.has(input)) return void keywords.get(input)!(view);
  // A message without a sender can't be kept.
  if (!(await view.services.session.knowsUser())) return void composer.giveBack(conversationId, draft);
  let text: string;
  try {
    text = removeTrailingNewLine(sendOverride ? await sendOverride(input) : input);
  } catch (error) {
    log.error('chat.component.sendTypedMessage(): Error in sendOverride', error);
    return void composer.giveBack(conversationId, draft);
  }
  const result = await tryAsCommand(view, text, conversationId);
  if (result === 'Failure') composer.giveBack(conversationId, draft);
  return text && result === 'NoMatch' ? parseMessage(text, quote) : undefined;
}

/** Runs the text if it is a command. Offline, a text that begins with "/" is a message like any other. */
async function tryAsCommand(view: View, text: string, conversationId: string): Promise<CommandResult> {
  if (!text.startsWith('/') || view.isOffline) return 'NoMatch';
  view.scrolling.scrollToBottom();
  const result = await sendCommand(view, text, conversationId);
  if (result === 'Failure' && conversationId === view.id)
    sendLocalError(view, t('wz_chat.systemCommands.failure'));
  return result;
}

/** Sends a host's text as it is. */
export const sendText = (view: View, body: string): Promise<void> =>
  sendMessage(view, { body, contentType: contentTypes.TEXT }).catch(shownOnMessage);

export async function sendFromCard(view: View, text: string, cite?: Cite): Promise<void> {
  const { id } = view;
  if (!text.trim()) return;
  const result = await tryAsCommand(view, text, id);
  if (result === 'Failure') throw new Error('The command failed');
  if (result === 'NoMatch') await sendMessage(view, parseMessage(removeTrailingNewLine(text), cite), id);
}

export const retrySend = (view: View, messageId: string): Promise<void> =>
  view.services.outbox.retry(messageId, waitsOffline(view)).catch(shownOnMessage);

/** A notice in the list that is neither sent nor stored, and goes with the next load. */
export function sendLocalError(view: View, text: string): void {
  const notice = view.services.outbox.draft(view.id, {
    body: errorString + text,
    contentType: contentTypes.WHISPER,
  });
  setMessages(view, [...view.messages, { ...notice, messageId: localErrorId }]);
}

function showRecentErrors(view: View): void {
  const textOf = (value: unknown) => (typeof value === 'object' ? JSON.stringify(value) : String(value));
  for (const { logMessage, logParameters = [] } of log.recentErrors) {
    sendLocalError(view, [logMessage, ...logParameters.map(textOf)].join(' '));
  }
}

export function followOutbox(view: View): void {
  const { outbox } = view.services;
  view.follow(outbox.events$, 'outbox', ({ type, message }: OutboxEvent) => {
    if (type !== 'changed' && type !== 'removed') return view.emit(outputs[type], message);
    const { conversationId } = message;
    const failed = outbox.of(conversationId).findLast((each) => each.wzCompChat_state === 'failed');
    view.emit('onFailedMessage', { conversationId, message: failed });
    if (conversationId !== view.id) return;
    setMessages(
      view,
      type === 'removed' ? view.messages.filter((shown) => shown !== message) : view.messages,
    );
    view.touch(message, message.wzCompChat_state === 'sent' ? 'parse' : 'draw');
    if (message.wzCompChat_state === 'sent') markRead(view, message);
  });
}
