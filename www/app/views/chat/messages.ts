import { templates } from '../../../templates/templates.g.ts';
import { CHATMODEL } from '../../chat/index.ts';
import { send } from '../../core/bus.ts';
import { ce } from '../../core/dom/elements.ts';
import { handleClick } from '../../core/dom/events.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { ViewUtils } from '../../core/view/view-utils.ts';
import type { JSView } from '../../core/view/view.ts';
import { DAVAVA } from '../../meet/channels/index.ts';
import { Ferrun } from '../../cloud/index.ts';
import { iconElement } from '../../widgets/icon.ts';
import { TabbedPage } from '../../widgets/tabs.ts';
import { Tooltip } from '../../widgets/notices/tooltip.ts';
import { noMessaging, type Messaging } from '../main/chat-kinds.ts';
import { drawEmptyPage } from '../parts/empty-page.ts';
import { MEET_MODEL } from '../../meet/channel-meets/index.ts';

/** What the page may be opened with. The tab that is asked for gets all of it. */
type MessagesInit = {
  views?: Messaging;
  /** "chat", "quillo" for the streams, or "davavahome". */
  showTab?: string;
  /** Which of the two tabs for chats is meant: true for the cloud's. */
  ferrun?: boolean;
  convId?: number | string;
  preselectBinderId?: string;
};

interface Tab {
  /** The name under which the tab's list asks for the compose button. */
  key: string;
  page: 'chat' | 'ferrunStreams' | 'davavahome';
  flag: keyof Messaging;
  ferrun?: boolean;
  label(views: Messaging): string;
  isAskedFor(init: MessagesInit): boolean;
  count(): number;
}

const tabs: readonly Tab[] = [
  {
    key: 'wzchat',
    page: 'chat',
    flag: 'isFerrunChatEnabled',
    ferrun: true,
    label: ({ isLegacyChatEnabled }) => (isLegacyChatEnabled ? Locale.S.WZChat : Locale.S.Chat),
    isAskedFor: ({ showTab, ferrun }) => showTab === 'chat' && Boolean(ferrun),
    count: () => Ferrun.getUnreadCount(false),
  },
  {
    key: 'ferrunStreams',
    page: 'ferrunStreams',
    flag: 'isFerrunStreamEnabled',
    label: () => Locale.S.Davava,
    isAskedFor: ({ showTab }) => showTab === 'quillo',
    count: () => Ferrun.getUnreadCount(true),
  },
  {
    key: 'chat',
    page: 'chat',
    flag: 'isLegacyChatEnabled',
    ferrun: false,
    label: () => Locale.S.Chat,
    isAskedFor: ({ showTab, ferrun }) => showTab === 'chat' && !ferrun,
    count: () => CHATMODEL.getUnreadChatCount(),
  },
  {
    key: 'davavahome',
    page: 'davavahome',
    flag: 'isDavavaStreamEnabled',
    label: () => Locale.S.ClassicStreams,
    isAskedFor: ({ showTab, preselectBinderId }) => showTab === 'davavahome' || Boolean(preselectBinderId),
    count: () => DAVAVA.getUnreadChannelCount() + MEET_MODEL.getNumberOfMeets(),
  },
];

/** The tabs of what the user has. While the server has their chat, nothing on the cloud can be opened. */
function tabsFor(views: Messaging): Tab[] {
  const isCloudOn = Ferrun.getIsEnabled();
  return tabs.filter(({ flag }) => views[flag] && (isCloudOn || !flag.startsWith('isFerrun')));
}

/** Every kind of message that the user has, each behind a tab. */
export function viewquillo(view: JSView, init: MessagesInit = {}): void {
  LOG.d('App', 'User navigated to Quillo view');
  const { views = noMessaging } = init;
  const present = tabsFor(views);
  if (present.length === 0) return drawEmptyPage(view.container, 'chat', Locale.S.NoChatHistory, '');
  const askedFor = present.findLast((tab) => tab.isAskedFor(init));
  let current = askedFor ?? present[0];
  const composers = new Set<string>();

  const frame = ViewUtils.initElement(view.container, templates.quillo);
  const page = new TabbedPage(frame.tabs, (index, oldIndex) => {
    current = present[index];
    send('currentTab', { viewName: current?.page, oldIndex });
    showCompose();
  });
  const compose = composeButton(page.outer, () => {
    send('composeMessage', { viewName: current?.page, ferrun: current?.ferrun });
  });
  const showCompose = () => (compose.hidden = !composers.has(current?.key ?? ''));
  const count = () => present.forEach((tab, index) => page.tabs.updateBadgeCount(index, tab.count()));
  const load = (tab: Tab, all = views) =>
    page.addSubView(view, tab.label(all), tab.page, { ...(tab === askedFor && init), ferrun: tab.ferrun });

  function addTabs(all: Messaging): void {
    const added = tabsFor(all).filter((tab) => !present.includes(tab));
    present.push(...added);
    for (const tab of added) load(tab, all);
    page.tabs.show();
    page.tabs.chooser.multiselect((index) => present[index] === current);
    count();
  }

  view.handleMessage((message) => {
    if (message.name === 'messageBadgeUpdated') count();
    if (message.name === 'messagingAvailable') addTabs(message.views);
    if (message.name !== 'showComposeMessage') return;
    composers.add(message.viewName);
    showCompose();
  });
  for (const tab of present) load(tab);
  void DAVAVA.syncAgain();
  page.tabs.show(current && present.indexOf(current));
  count();
}

function composeButton(strip: HTMLElement, onPress: () => void): HTMLElement {
  const button = ce('button', 'header-btn messages-compose', '', strip);
  button.ariaLabel = Locale.S.ComposeMsgBtn;
  button.hidden = true;
  button.append(iconElement('compose'));
  Tooltip.addTooltip(button, Locale.S.New, 'down');
  handleClick(button, onPress);
  return button;
}
