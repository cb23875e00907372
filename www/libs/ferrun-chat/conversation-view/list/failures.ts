import { log } from '../../services/log.ts';
import { isOutage, statusOf } from '../../services/retry.ts';
import { t } from '../../services/texts.ts';
import type { View } from '../state.ts';

const notAccepted = 'User is not an accepted participant of the conversation';

const kinds = {
  conversation: { where: 'chat.component.loadConversation():', key: 'wz_chat.failedToLoadConversation' },
  messages: { where: 'chat.component.fetchMessages():', key: 'wz_chat.failedToLoadMessages' },
};

const isGone = (error: unknown) => [403, 404].includes(statusOf(error) ?? 0);

const failureText = (kind: keyof typeof kinds) =>
  `${t(kinds[kind].key)} ${t('wz_chat.problemCommunicatingWithChat')}`;

/** Takes away the banner about a page that failed. It has no close button, and stays until a page comes. */
export function clearPageFailure(view: View): void {
  if (view.error === failureText('messages')) view.showError('');
}

export function reportLoadFailure(view: View, kind: keyof typeof kinds, error: unknown): void {
  const { where } = kinds[kind];
  const { config, paging, load } = view;
  const isRefused = String(Object(error).body?.message).includes(notAccepted);
  const text = isRefused ? t('wz_chat.userIsNotAnAcceptedParticipant') : failureText(kind);
  const show = () => load.signal.aborted || view.showError(text, { isLasting: true });
  log.error(`${where} ${isRefused ? 'Error not an accepted participant' : 'Error'}`, error);

  // A join that succeeds loads anew, and the user never hears of the refusal.
  const mayJoin = isRefused && kind === 'messages' && (config?.autoJoinStream || config?.autoAcceptInvite);
  if (mayJoin) void view.membersSettled.then(show);
  else show();
  view.emit('onConversationLoadError', { conversationId: view.id });
  if (isGone(error) && kind === 'conversation') view.emit('onGoHome', undefined);
  if (paging.firstLoad && !isGone(error)) loadAgain(view);
  else if (kind === 'conversation') outlast(view, error);
}

/** Loads what is missing again, unless it was refused or fails for good. */
export function outlast(view: View, error: unknown): void {
  if (isOutage(error)) loadAgain(view);
}

/** Asks for a new load: what was missed must not stay missing, even if the connection itself was never lost. */
function loadAgain(view: View): void {
  if (view.paging.mode === 'plain' && !view.isOffline) view.resync.request();
}
