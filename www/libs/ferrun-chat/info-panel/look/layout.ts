import { html, nothing } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { styleMap } from 'lit/directives/style-map.js';
import { recordsIn } from '../../helpers/records.ts';
import { slugify } from '../../helpers/texts.ts';
import { t } from '../../services/texts.ts';
import { iconButton } from '../../ui-kit/icon-button.ts';
import { icon } from '../../ui-kit/svg.ts';
import type { InfoAction } from '../contract.ts';
import type { InfoPanel } from '../panel.ts';
import { membersText, slotAt, type Tab } from '../tabs.ts';
import { about } from './about.ts';
import { filesTab } from './files-tab.ts';
import { membersTab } from './members-tab.ts';
import { notificationsTab } from './notifications-tab.ts';
import { failure, pictureOf, waiting } from './parts.ts';

export function layout(panel: InfoPanel) {
  return html`<div class="info-main">
    ${header(panel)} ${panel.error ? banner(panel) : nothing}
    <div class="info-content">
      ${about(panel)} ${panel.tabs.map((tab, position) => tabPanel(panel, tab, position))} ${progress(panel)}
      <div class="info-actions">${recordsIn(panel.actions).map((action) => actionButton(panel, action))}</div>
    </div>
  </div>`;
}

function header(panel: InfoPanel) {
  const edit = () =>
    iconButton(icon('icon-edit'), 'wz_chat.edit', () => panel.emit('onEditStream', panel.id), {
      marker: 'info-edit',
    });
  return html`<header>
    <h2 class="info-line">${panel.title}</h2>
    ${panel.isStream && panel.config?.editStreamButton ? edit() : nothing}
    ${iconButton(icon('close'), 'wz_chat.close', () => panel.emit('onClose'), { marker: 'info-close' })}
  </header>`;
}

const banner = (panel: InfoPanel) =>
  html`<div class="vx-notice failed" role="alert">
    <span>${t(panel.error)}</span>${iconButton(icon('close'), 'wz_chat.close', () => panel.showError(''))}
  </div>`;

function progress(panel: InfoPanel) {
  const { hasFailed, members } = panel.content;
  if (hasFailed) return failure('wz_chat.failedToLoadConversation', () => panel.setupContent());
  return panel.id && !members.isLoaded && !members.pages ? waiting() : nothing;
}

function tabPanel(panel: InfoPanel, tab: Tab, position: number) {
  const { members } = panel.content;
  const isSelected = panel.selection?.position === position;
  const isOpen = isSelected && panel.selection!.isOpen;
  const count = tab.type === 'participants' && members.isLoaded ? membersText(tab, members.total) : '';
  return html`<section
    class="info-tab ${isOpen ? 'open' : ''}"
    data-e2e="info-acccordion-${slugify(tab.type)}"
  >
    <h3>
      <button type="button" aria-expanded=${isOpen} @click=${() => panel.selectButton(position)}>
        ${pictureOf(tab)}
        <span class="info-line" title=${tab.title}>${tab.title}</span>
        <span class="info-count" title=${count}>${count}</span>
        ${icon('chevron-down-cx')}
      </button>
    </h3>
    <div class="info-tab-body" ?hidden=${!isOpen}>
      ${isSelected ? keyed(panel.content, tabContent(panel, tab, position)) : nothing}
    </div>
  </section>`;
}

function tabContent(panel: InfoPanel, tab: Tab, position: number) {
  if (tab.type === 'participants') return membersTab(panel);
  if (tab.type === 'allAttachments' || tab.type === 'images') return filesTab(panel, tab.type === 'images');
  if (tab.type === 'notifications') return notificationsTab(panel);
  const slot = slotAt(position, tab);
  return slot
    ? panel.children.filter((child) => child instanceof Element && child.hasAttribute(slot))
    : nothing;
}

const actionButton = (panel: InfoPanel, { title, key, color, imgSrc }: InfoAction) =>
  html`<button
    type="button"
    data-e2e="info-action-${slugify(key)}"
    style=${styleMap({ '--host-colour': CSS.supports('color', String(color)) ? color : undefined })}
    @click=${() => panel.actionClick(key)}
  >
    ${pictureOf({ imgSrc })}${title}
  </button>`;
