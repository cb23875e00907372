import { isNewConversation } from '../../../../libs/ferrun-chat/records/new-conversation.ts';
import { startChat } from '../../../chat/open-chat.ts';
import { Ferrun } from '../../../cloud/index.ts';
import type { CloudNews } from '../../../cloud/state.ts';
import { send, type Message } from '../../../core/bus.ts';
import type { Deferred } from '../../../core/deferred.ts';
import { handleEvent } from '../../../core/dom/events.ts';
import { kivo } from '../../../core/kivo.ts';
import { Locale } from '../../../core/locale.ts';
import { LOG } from '../../../core/log.ts';
import { format } from '../../../core/namespace.ts';
import { METRICS } from '../../../core/view/metrics.ts';
import type { JSView } from '../../../core/view/view.ts';
import { offersMeetingWith } from '../../../items/chat/actions.ts';
import type { CloudContent } from '../../../items/chat/cloud/cloud-content.ts';
import { SelectContactsRequest } from '../../../items/person/select-contacts-request.ts';
import type { Person } from '../../../items/records.ts';
import { isMeetingAppActivated } from '../../../server/user/rights.ts';
import { CustomContextMenu, type ContextAction } from '../../../widgets/menus/context-menu.ts';
import { autoDismissToast } from '../../../widgets/notices/notices.ts';
import { hideAccessoryBar } from '../accessory-bar.ts';
import { startMeeting, TAG } from './host/events.ts';
import { WZ_CHAT_VIEW, type Showing } from './host/index.ts';
import { CONTACTS } from '../../../store/contacts/index.ts';

/** In ms: the app's three subscriptions are made anew one after another, and the element's once for them all. */
const RENEWAL = 3000;
/** In ms: long enough to be read. */
const REASON_SHOWN = 6000;

type FerrunChatInit = {
  conversation: CloudContent;
  /** Tells the page from another conversation's. */
  chatConvId: CloudContent['id'];
  /** The picker for more people opens at once. */
  addParticipants?: boolean;
  payload?: Showing['payload'];
  /** Settled when the conversation is shown, or can't be. */
  defer?: Deferred;
};

/** A conversation or stream of the cloud platform. The page draws nothing: it is the place of the library's elements. */
export function viewFerrunChat(view: JSView, init: FerrunChatInit): void {
  LOG.d(TAG, `User navigated to conversation with id: ${init.conversation.id}`);
  void new ConversationPage(view, init).start();
}

class ConversationPage {
  private readonly view: JSView;
  /** The page stack knows the page by the id in it. */
  private readonly init: FerrunChatInit;
  private readonly menu = new CustomContextMenu();

  constructor(view: JSView, init: FerrunChatInit) {
    this.view = view;
    this.init = init;
    view.drawsHeader = true;
    view.container.classList.add('ferrunChat');
    Ferrun.addActiveConversation(this.conversation.id);
    hideAccessoryBar(view.signal);
    view.handleMessage((message) => this.onMessage(message));
    if (METRICS.STATIC_LAYOUT) handleEvent(view.container, 'contextmenu', (event) => this.showMenu(event));
  }

  /** What the element has is shown at once, also when the cloud never lets the user in. */
  async start(): Promise<void> {
    const { payload, defer, addParticipants } = this.init;
    WZ_CHAT_VIEW.showConversation(this.conversation, { parent: this.view.container, payload });
    try {
      await Ferrun.getAuthToken();
    } catch (failure) {
      return defer?.reject(failure);
    }
    defer?.resolve();
    if (this.view.viewRemoved) return;
    if (Ferrun.getChatComponentSubRefreshRequired()) WZ_CHAT_VIEW.resubscribeChatSubs(true);
    Ferrun.setChatComponentSubRefreshRequired(false);
    Ferrun.setChatComponentHasInitialised();
    if (addParticipants) this.addParticipants();
  }

  private get conversation(): CloudContent {
    return this.init.conversation;
  }

  private get isTop(): boolean {
    return kivo.app.isTopView(this.view);
  }

  private show(show: boolean, payload?: Showing['payload']): void {
    WZ_CHAT_VIEW.showComponent(show, {
      parent: this.view.container,
      conversation: this.conversation,
      payload,
    });
  }

  private onMessage(message: Message): void {
    switch (message.name) {
      case Ferrun.CHANGE_MESSAGE:
        return this.onChange(message);
      case 'showSubPage':
        return this.followStack(message.options?.payload);
      case 'topOfPageStack':
        return this.followStack();
      case 'chosenAgain':
        return WZ_CHAT_VIEW.focus();
      case 'setBackButton':
        return this.followStack(undefined, message.force);
      case 'removePage':
        return this.close();
      case Ferrun.ENABLED_STATE_CHANGED:
        return Ferrun.getIsEnabled() ? undefined : this.close();
      case 'unload':
        return this.end();
      case 'shortcutsChanged':
        return WZ_CHAT_VIEW.updateConversation(this.conversation);
      case 'getLocationStarted':
      case 'getLocationEnded':
        return WZ_CHAT_VIEW.showSpinner(message.name === 'getLocationStarted');
      case 'ChatComponentSubRefresh':
        return this.isTop ? this.renewSubscriptions() : undefined;
      case 'onAddParticipantsClicked':
        return this.isTop ? this.addParticipants() : undefined;
    }
  }

  private onChange(news: CloudNews): void {
    const { id } = this.conversation;
    const isConcerned =
      'convIds' in news ? news.convIds.includes(id) : 'convId' in news && news.convId === id;
    if (!isConcerned) return;
    switch (news.type) {
      case Ferrun.CONVERSATION_MADE:
        return this.replace(news.conversation);
      case Ferrun.CHAT_CLOSED:
      case Ferrun.CHATS_CLOSED:
        if (news.type === Ferrun.CHAT_CLOSED && !news.byUser) this.tellWhy();
        WZ_CHAT_VIEW.removeBinding(id);
        return this.close();
      case Ferrun.CONVERSATION_CHANGED:
      case Ferrun.STREAM_NAME_CHANGED:
      case Ferrun.CHAT_PARTICIPANT_UPDATED:
        return WZ_CHAT_VIEW.updateConversation(this.conversation);
    }
  }

  /** Goes on with the conversation as the service has made it, under an id of its own. */
  private replace(conversation: CloudContent): void {
    const { conversation: before, init } = this;
    Object.assign(init, { conversation, chatConvId: conversation.id });
    Ferrun.removeActiveConversation(before.id);
    Ferrun.addActiveConversation(conversation.id);
    WZ_CHAT_VIEW.replaceConversation(before, conversation);
    send('reloadChats');
  }

  /**
   * Says why the page closes. The user would otherwise find another conversation in the place of the one they write in.
   */
  private tellWhy(): void {
    autoDismissToast(format(Locale.S.NoLongerMember, this.conversation.name), REASON_SHOWN);
  }

  /**
   * Takes the elements when the page is on top, and gives them back when it isn't. A page that slides out keeps them
   * until it is gone.
   */
  private followStack(payload?: Showing['payload'], forcesBack = false): void {
    const { isTop, view } = this;
    if (view.container.matches('.slidepageout')) return;
    this.show(isTop, payload);
    if (!isTop) return;
    const fillsPane = METRICS.isSplitScreen() && view.pageStackPos === 0;
    WZ_CHAT_VIEW.showBackButton(forcesBack || !fillsPane || kivo.app.pages.currentPage === 'notifications');
  }

  private close(): void {
    this.show(false);
    send('removeSubPage', { view: this.view, transition: false });
  }

  private end(): void {
    Ferrun.removeActiveConversation(this.conversation.id);
    this.menu.close();
    this.show(false);
  }

  private renewSubscriptions(): void {
    WZ_CHAT_VIEW.resubscribeChatSubs(true);
    setTimeout(() => Ferrun.setChatComponentSubRefreshRequired(false), RENEWAL);
  }

  /**
   * Has more people picked. A stream takes them in; a conversation's members are fixed, so there is another one with
   * everybody.
   */
  private addParticipants(): void {
    const { conversation } = this;
    const add = async (chosen: Person[]) => {
      if (conversation.getIsStream()) return Ferrun.addParticipantsToStream(conversation.id, chosen);
      if (!conversation.knowsAllMembers) await conversation.requestAndUpdateParticipants();
      const members = conversation.userIds.map(
        (id) => CONTACTS.getContactByFerrunGuid(id) ?? { ferrunGuid: id },
      );
      return startChat([...members, ...chosen], { ferrun: true });
    };
    new SelectContactsRequest(conversation.contacts, add, null, { usePresence: false });
  }

  /** Opens the page's menu. Fields have the web view's own. */
  private showMenu(event: MouseEvent): void {
    event.stopPropagation();
    const { target } = event;
    if (target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea')))
      return;
    event.preventDefault();
    const disabled = Ferrun.is_clientoffline() || isNewConversation(this.conversation.id);
    this.menu.setUpContextMenu(this.actions().map((action) => ({ ...action, disabled })));
    this.menu.show(event);
  }

  private actions(): ContextAction[] {
    const { S } = Locale;
    const { conversation } = this;
    const actions: ContextAction[] = [];
    if (conversation.getIsStream()) {
      actions.push(
        { label: S.Leave, icon: 'leave', fn: () => conversation.deleteChat() },
        { label: S.Edit, icon: 'edit', fn: () => conversation.editItem() },
        { label: S.Info2, icon: 'info', fn: () => WZ_CHAT_VIEW.showInfo() },
      );
    } else {
      actions.push({ label: S.Add, icon: 'person-add', fn: () => this.addParticipants() });
    }
    if (isMeetingAppActivated()) {
      actions.push(
        { label: S.VideoMeet, icon: 'meeting', fn: () => startMeeting('adhoc', conversation) },
        { label: S.ScheduleMeeting, icon: 'calendar', fn: () => startMeeting('scheduled', conversation) },
      );
    } else if (offersMeetingWith(conversation.selflessContacts)) {
      actions.push({ label: S.ConferenceAdHoc, icon: 'meeting', fn: () => conversation.startZEBMeet() });
    }
    return actions;
  }
}
