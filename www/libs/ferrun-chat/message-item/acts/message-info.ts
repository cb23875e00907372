import { html, nothing } from 'lit';
import { merge } from 'rxjs';
import { services } from '../../services/index.ts';
import { t } from '../../services/texts.ts';
import { openModal } from '../../ui-kit/modal.ts';
import type { ChatItem } from '../chat-item.ts';
import { avatarOf } from '../look/people.ts';
import { ticks } from '../look/status.ts';
import { audienceOf } from '../read-state.ts';

/** Shows who has read a message and who only has it, for as long as the user looks. */
export async function showMessageInfo(owner: ChatItem): Promise<void> {
  const modal = openModal({
    className: 'message-info-modal',
    title: t('wz_chat.messageInfo'),
    content: () => info(owner),
    signal: owner.signal,
  });
  const { participantsChanged$, participantsDeleted$ } = services.hub;
  // The view gets each change first, and has brought members and read lists up to date by now.
  const following = merge(participantsChanged$, participantsDeleted$, owner.drawn$).subscribe(modal.redraw);
  await modal.closed;
  following.unsubscribe();
}

function info(owner: ChatItem) {
  const participants = (owner.isDelivered() && owner.view?.participants) || [];
  const { read, delivered } = audienceOf(owner.item, participants, services.session.userId);
  return html`<lib-chat-message-info>
    ${owner.preview()}
    <div class="check-mark-container">
      ${ticks(true, owner.isReadByAll())} ${t(owner.isReadByAll() ? 'wz_chat.read' : 'wz_chat.delivered')}
    </div>
    ${list(owner, 'wz_chat.readBy', read)}
    ${owner.isReadByAll() ? nothing : list(owner, 'wz_chat.deliveredTo', delivered)}
  </lib-chat-message-info>`;
}

function list(owner: ChatItem, heading: string, userIds: string[]) {
  if (!userIds.length) return nothing;
  const people = userIds
    .map((userId) => ({ userId, name: owner.getDisplayName(userId) }))
    .sort((a, b) => a.name.toLowerCase().localeCompare(b.name.toLowerCase()));
  return html`<section class="list-container">
    <h3 class="base-modal-text">${t(heading)}:</h3>
    <ul>
      ${people.map(({ userId, name }) => html`<li>${avatarOf(userId, name, 12)}<span class="name">${name}</span></li>`)}
    </ul>
  </section>`;
}
