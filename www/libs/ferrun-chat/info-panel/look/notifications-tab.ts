import { html, nothing } from 'lit';
import { guard } from 'lit/directives/guard.js';
import '../../cards/dropdown-list.ts';
import { markup } from '../../message-item/content/markup.ts';
import { richText } from '../../message-item/content/rich-text.ts';
import { t } from '../../services/texts.ts';
import { icon } from '../../ui-kit/svg.ts';
import { dmMuteOptions, muteUntilOf, notificationState, type NotificationState } from '../notifications.ts';
import type { InfoPanel } from '../panel.ts';
import { noun } from '../tabs.ts';

/** The notification settings. The panel changes none itself: it tells the host, who hands over the new ones. */
export function notificationsTab(panel: InfoPanel) {
  const { config, id: conversationId, isStream, notificationSettings: settings } = panel;
  if (config?.isUlmetAppSettingsError) return settingsError(panel);
  if (!panel.content.conversation) return nothing;
  const state = notificationState({
    conversationId,
    isStream,
    settings,
    limit: config?.maxNotificationSettings,
  });
  const notes = () =>
    html`<div class="info-note">
      <b>${t('wz_chat.note')}: </b>${state.notes.map((note) => html`<p>${markup(note)}</p>`)}
    </div>`;
  return html`<div class="info-notifications">
    <p class="info-status ${state.isEnabled ? 'enabled' : ''}" role="status">
      ${state.status}${icon(state.isEnabled ? 'notificationsEnabled' : 'notifications')}
    </p>
    <div class="info-controls">${isStream ? optInButton(panel, state) : muteControls(panel, state)}</div>
    ${state.notes.length ? notes() : nothing}
    <p class="info-note">
      ${markup(t('wz_chat.youCanChangeSettings'))}
      <button
        type="button"
        class="info-link"
        data-e2e="info-preferences"
        @click=${() => panel.emit('onPreferencesClick')}
      >
        ${noun(t('wz_chat.preferences'))}
      </button>
    </p>
  </div>`;
}

const trackToggle = (panel: InfoPanel, turnsOn: boolean) =>
  panel.track('toggle_notifications', { Status: turnsOn ? 'enable' : 'disable' });

function optInButton(panel: InfoPanel, { isEnabled, isLocked }: NotificationState) {
  const press = () => {
    trackToggle(panel, !isEnabled);
    panel.emit('optInOrOutClick');
  };
  return html`<button
    type="button"
    class="chat-ulmet-app-button ${isEnabled ? 'primary-red' : 'primary-grey'}"
    data-e2e=${isEnabled ? 'info-disable' : 'info-enable'}
    ?disabled=${isLocked}
    @click=${press}
  >
    ${t(isEnabled ? 'wz_chat.disable' : 'wz_chat.enable')}
  </button>`;
}

function muteControls(panel: InfoPanel, { isEnabled, isLocked, muteLabel }: NotificationState) {
  // Moves the focus on: the control that was used is about to go or to be disabled.
  const keepFocus = ({ target }: Event) =>
    (target as Element).closest('.info-tab')!.querySelector('button')!.focus();
  const mute = (event: CustomEvent<string>) => {
    keepFocus(event);
    trackToggle(panel, false);
    panel.emit('muteDMClick', { conversationId: panel.id, muteUntil: muteUntilOf(event.detail) });
  };
  const unmute = (event: Event) => {
    keepFocus(event);
    trackToggle(panel, true);
    panel.emit('unmuteDMClick');
  };
  const list = html`<app-dropdown-list
    .listData=${dmMuteOptions}
    .prefix=${muteLabel}
    .dataE2E=${'mute-direct-dropdown'}
    .disabled=${isLocked}
    .isLabelItemized=${true}
    @selectedOption=${mute}
  ></app-dropdown-list>`;
  const button = html`<button
    type="button"
    class="chat-ulmet-app-button primary-grey info-unmute"
    data-e2e="info-unmute"
    @click=${unmute}
  >
    ${t('wz_chat.unmute')}
  </button>`;
  return html`${muteLabel ? list : nothing}${isEnabled ? nothing : button}`;
}

/**
 * Tells that the settings didn't load. The part of the text that its markup underlines becomes the button to try again.
 */
function settingsError(panel: InfoPanel) {
  const text = t('wz_chat.errorLoadingSettingsPleaseReload');
  const withButton = () => {
    const fragment = richText({ text, isHtml: true }, {});
    const underlined = fragment.querySelector('u');
    const button = Object.assign(document.createElement('button'), {
      type: 'button',
      className: 'info-link',
    });
    button.addEventListener('click', () => panel.emit('reloadSettingsClick'));
    underlined?.replaceWith(button);
    button.append(underlined ?? '');
    return fragment;
  };
  return html`<p class="info-failure" role="alert">
    ${icon('info-red')}<span>${guard([text], withButton)}</span>
  </p>`;
}
