import { html, nothing } from 'lit';
import { t } from '../../services/texts.ts';
import type { InfoPanel } from '../panel.ts';
import '../rows.ts';
import type { RowSource } from '../rows.ts';
import { avatarOf, failure, nameOf, waiting } from './parts.ts';

export function membersTab(panel: InfoPanel) {
  const { list, pages, isLoaded } = panel.content.members;
  if (!isLoaded) return waiting();
  const source: RowSource<string> = {
    items: list,
    rowHeight: 50,
    keyOf: (userId) => userId,
    row: (userId, tabindex) => memberRow(panel, userId, tabindex),
    more: () => pages?.more(),
  };
  return html`<vx-rows .source=${source}></vx-rows>
    ${pages?.state === 'failed' ? failure('wz_chat.failedToLoadMembers', () => pages.retry()) : nothing}
    ${panel.config?.addPeopleButton && panel.isStream ? addPeople(panel) : nothing}`;
}

function memberRow(panel: InfoPanel, userId: string, tabindex: number) {
  const name = nameOf(panel, userId);
  const press = () => {
    panel.track('user_view_profile');
    panel.emit('onParticipantClick', userId);
  };
  return html`<button
    type="button"
    class="info-member ${panel.config?.showParticipantPointer ? 'pointer' : ''}"
    data-e2e="info-selected-participant"
    tabindex=${tabindex}
    @click=${press}
  >
    ${avatarOf(panel, userId, 50)}<span class="info-line" title=${name}>${name}</span>
  </button>`;
}

const addPeople = (panel: InfoPanel) =>
  html`<button
    type="button"
    class="chat-ulmet-app-button primary-grey info-add-people"
    data-e2e="info-add-people"
    @click=${() => panel.actionClick('invite')}
  >
    ${t('wz_chat.addPeople')}
  </button>`;
