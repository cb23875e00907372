// What stands beside and below a bubble: ticks, reactions, readers and the state of its sending.
import { html, nothing } from 'lit';
import { classMap } from 'lit/directives/class-map.js';
import { repeat } from 'lit/directives/repeat.js';
import { t } from '../../services/texts.ts';
import { icon } from '../../ui-kit/svg.ts';
import type { ChatItem } from '../chat-item.ts';
import { reactionEmojis } from '../reactions.ts';
import { shownReaders, shownState } from '../read-state.ts';
import { avatarOf } from './people.ts';
import { emoji } from './words.ts';

const namesInTooltip = 10;
const readersAsAvatars = 5;

function namesOf(item: ChatItem, userIds: readonly string[]): string {
  const names = userIds.slice(0, namesInTooltip).map((userId) => item.getDisplayName(userId));
  const more = userIds.length - namesInTooltip;
  return [...names, ...(more > 0 ? [`+${more}`] : [])].join('\n');
}

export function ticks(isDelivered: boolean, isReadByAll: boolean) {
  const tick = (name: 'delivered' | 'read') =>
    html`<span
      class=${name}
      role="img"
      aria-label=${t(`wz_chat.${name}`)}
      data-tooltip=${t(`wz_chat.${name}`)}
      >${icon('check')}</span
    >`;
  return html`<div class="delivered-read-indicator">
    ${isDelivered ? tick('delivered') : nothing}${isReadByAll ? tick('read') : nothing}
  </div>`;
}

export function reactionChips(item: ChatItem) {
  const given = reactionEmojis.filter(({ reaction }) => item.reacting.reactorsOf(reaction).length);
  if (item.isReadOnly || !given.length) return nothing;
  return html`<div class="reactions">
    ${repeat(
      given,
      ({ reaction }) => reaction,
      (quick) => chip(item, quick),
    )}
  </div>`;
}

function chip(item: ChatItem, { reaction, label }: (typeof reactionEmojis)[number]) {
  const userIds = item.reacting.reactorsOf(reaction).map(({ userId }) => userId);
  const isOwn = item.reacting.ownIdOf(reaction) !== undefined;
  const isOff = Boolean(item.settings.textAreaDisabled);
  return html`<button
    type="button"
    class="reactions-view ${classMap({ 'my-reaction': isOwn, 'text-area-disabled': isOff })}"
    aria-label="${t(label)}: ${userIds.length}"
    aria-pressed=${isOwn}
    aria-disabled=${isOff}
    data-tooltip=${namesOf(item, userIds)}
    @click=${() => isOff || item.reacting.setReaction(reaction)}
  >
    <span class="reaction-emoji">${emoji(reaction, item.hasEmojiPictures)}</span>
    <span class="reaction-count">${userIds.length}</span>
  </button>`;
}

export function readers(item: ChatItem) {
  const userIds = item.isReadOnly ? [] : shownReaders(item.item, item.settings);
  if (!userIds.length) return nothing;
  const others = userIds.slice(readersAsAvatars);
  const reader = (userId: string) => {
    const name = item.getDisplayName(userId);
    return html`<span role="img" aria-label=${name} data-tooltip=${name}>${avatarOf(userId, name, 8)}</span>`;
  };
  return html`<div class="read-indicator" role="group" aria-label=${t('wz_chat.readBy')}>
    ${repeat(userIds.slice(0, readersAsAvatars), (userId) => userId, reader)}
    ${others.length ? html`<span class="read-indicator-plus" data-tooltip=${namesOf(item, others)}>+${others.length}</span>` : nothing}
  </div>`;
}

const stateTexts = { sending: 'wz_chat.sending', sent: 'wz_chat.delivered', pending: 'wz_chat.pendingSend' };

export function statusLine(item: ChatItem) {
  const { item: message, view, settings, content } = item;
  const state = shownState(message, settings);
  if (!state || (state === 'sent' && (item.previewMode || content.kind === 'system'))) return nothing;
  if (state !== 'failed') return html`<div class="sending-indicator">${t(stateTexts[state])}</div>`;
  return html`<div class="sending-indicator">
    <div class="fail-indicator">
      ${icon('caution-circ-solid')}
      <span class="failed-send" role="alert">${t('wz_chat.failedToSend')}</span>
      ${retryButton(() => view?.retrySend(message))}
      <button type="button" class="pending-send-delete" @click=${() => view?.deletePendingSend(message)}>
        ${t('wz_chat.delete')}
      </button>
    </div>
  </div>`;
}

export function reloadLine({ attachment }: ChatItem) {
  if (attachment?.state !== 'failed') return nothing;
  return html`<div class="reload-indicator">
    <div class="fail-indicator">${retryButton(() => attachment.retryLoad())}</div>
  </div>`;
}

const retryButton = (retry: () => unknown) =>
  html`<button type="button" class="click-to-retry" @click=${retry}>
    ${t('wz_chat.clickToRetry')} ${icon('redo')}
  </button>`;
