import { html } from 'lit';
import type { TypingEvent } from '../../records/message.ts';
import { log } from '../../services/log.ts';
import { translations } from '../../services/texts.ts';
import type { View } from '../state.ts';

/** In milliseconds: the pause that ends typing, the time between two notices, and how long a notice holds. */
const pauseTime = 1500;
const noticeEvery = 5000;
const shownFor = 4000;

/** Makes the function that a composer calls at each key. */
export function typingNotifier(view: View): () => void {
  let last = { conversationId: '', key: -Infinity, notice: -Infinity };
  return () => {
    const { hub, session } = view.services;
    const { id: conversationId } = view;
    const now = performance.now();
    const isDue =
      conversationId !== last.conversationId ||
      now - last.key >= pauseTime ||
      now - last.notice >= noticeEvery;
    last = { conversationId, key: now, notice: isDue ? now : last.notice };
    if (!isDue || !conversationId || view.isNew || view.isOffline || !session.isSignedIn) return;
    hub.chat
      .sendParticipantTyping({ conversationId, participantId: session.userId! })
      .catch(log.failure('chat.component.sendTypingIndicator(): Error'));
  };
}

export function onRemoteTyping(view: View, { userId }: TypingEvent): void {
  if (!userId || userId === view.services.session.userId) return;
  const { remoteTyping } = view;
  remoteTyping.set(
    userId,
    view.later(shownFor, () => clearRemoteTyping(view, userId), remoteTyping.get(userId)),
  );
  void view.services.directory.getPrincipal(userId);
  view.redraw();
}

export function clearRemoteTyping(view: View, userId: string): void {
  view.cancel(view.remoteTyping.get(userId));
  if (view.remoteTyping.delete(userId)) view.redraw();
}

const lines = ['isTypingBold', 'twoAreTyping', 'threeAreTyping', 'fourPlusAreTyping'];

/** The text that tells who is typing. It names the first three. */
export function getRemoteText({ remoteTyping, services }: View): unknown[] {
  if (!remoteTyping.size) return [];
  const [name, nameTwo, nameThree] = Array.from(
    remoteTyping.keys(),
    (id) => html`<b>${services.directory.getDisplayName(id)}</b>`,
  );
  const line = lines[remoteTyping.size - 1] ?? lines.at(-1);
  return translations.parts(`wz_chat.${line}`, { name, nameOne: name, nameTwo, nameThree });
}
