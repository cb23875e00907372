import { templates } from '../../../templates/templates.g.ts';
import { send, type Message } from '../../core/bus.ts';
import { addSpinner } from '../../core/dom/spinners.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { IS_DESKTOP_CLIENT } from '../../core/platform.ts';
import { alt } from '../../core/tracing/usage-metrics.ts';
import { METRICS } from '../../core/view/metrics.ts';
import { ViewUtils } from '../../core/view/view-utils.ts';
import type { JSView } from '../../core/view/view.ts';
import { DAVAVA } from '../../meet/channels/index.ts';
import { newestFirst, type CategoryRecord } from '../../meet/channels/record.ts';
import type { MeetRecord } from '../../meet/meets/record.ts';
import { isDavavaGuest } from '../../server/user/rights.ts';
import { SEARCHES } from '../../items/recent-searches.ts';
import type { ContextAction } from '../../widgets/menus/context-menu.ts';
import { stdHeader } from '../header/std-header.ts';
import { findsChannel, findsMeeting } from '../parts/collaboration.ts';
import { DeleteMode } from '../parts/delete-mode.ts';
import { addFilterBox } from '../parts/filter-box.ts';
import { PageActions } from '../parts/page-actions.ts';
import { hasEmptyPane } from '../parts/row-list.ts';
import { ChannelRows, isChannel, type Row } from './rows.ts';
import { MEET_MODEL } from '../../meet/channel-meets/index.ts';
import { handlePress } from '../../widgets/press.ts';

type ChannelListInit = {
  /** With `SHOW_CATEGORY_CHANNELS`, the list is a page of its own for one category. */
  action?: string;
  category?: CategoryRecord;
  /** The channel that opens with the list. */
  preselectBinderId?: string | undefined;
  /** Whether the list's tab is in front. */
  isShown?: boolean;
};

/** In ms: a load that takes longer shows that it is at work. */
const PATIENCE = 200;

/** The meetings that go on, and the user's channels, the newest first. */
export function viewdavavachannels(view: JSView, init: ChannelListInit = {}): void {
  LOG.d('App', 'User navigated to Davava Channels view');
  kivo.logCheckpoint(alt.checkpoint.ViewDavavaChannels);
  new ChannelList(view, init);
}

class ChannelList {
  private readonly view: JSView;
  private category: CategoryRecord | undefined;
  private readonly list: ChannelRows;
  private readonly editing: DeleteMode<Row>;
  private readonly actions: PageActions;

  /** Nothing before the first load. */
  private rows: Row[] | undefined;
  private categories: readonly CategoryRecord[] | undefined;
  private query = SEARCHES.getFilterQuery();
  private wanted: string | undefined;
  /** Only the list whose tab is shown opens and closes pages. */
  private isShown = false;
  /** The user has just opened the list: the next load may replace the page beside it. */
  private claimsPane = false;
  private stopWaiting: () => void;

  constructor(view: JSView, { action, category, preselectBinderId, isShown = false }: ChannelListInit) {
    this.view = view;
    this.category = action === DAVAVA.SHOW_CATEGORY_CHANNELS ? category : undefined;
    // A category that the search has found by its name would show none of its channels.
    if (this.category) this.query = '';
    this.wanted = preselectBinderId;
    const { container } = this.category ? stdHeader(view, { title: this.category.name }) : view;
    const frame = ViewUtils.initElement(container, templates.davavaChannels);
    this.list = new ChannelRows(view, frame.chatHistory);
    this.editing = new DeleteMode<Row>(view, this.list, {
      draw: () => this.draw(),
      canDelete: isChannel,
      confirmMark: async (row) => isChannel(row) && DAVAVA.deleteChannelConfirmation(row),
      remove: (rows) =>
        Promise.allSettled(rows.filter(isChannel).map(DAVAVA.deleteOrLeave)).then(() => this.load()),
      onChange: (isActive) => isActive || this.fillPane(),
    });
    const actions = () => this.offers();
    const contextActions = () => (this.editing.isActive ? [] : actions());
    this.actions = new PageActions(view, { actions, contextActions, area: frame.outer });

    addFilterBox(frame.searchChannelsDiv, this.query, (text) => this.search(text))?.setPlaceholder(
      Locale.S.SearchStreams,
    );
    frame.new_davava_btn.hidden = METRICS.STATIC_LAYOUT || isDavavaGuest();
    frame.new_davava_btn.ariaLabel = Locale.S.DavavaCreateChannelHeader;
    handlePress(frame.new_davava_btn, () => this.createChannel());

    const timer = setTimeout(() => addSpinner(frame.waiting, true), PATIENCE);
    this.stopWaiting = () => {
      clearTimeout(timer);
      frame.waiting.remove();
    };
    view.handleMessage((message) => this.onMessage(message));
    if (isShown) this.show(true);
    else void this.load();
  }

  private async load(): Promise<void> {
    try {
      this.rows = await this.read();
    } catch (error) {
      LOG.e('Davava', `Failed to load the channels: ${error}`);
      return this.showFailure();
    }
    if (this.view.viewRemoved) return;
    this.stopWaiting();
    this.editing.redraw();
    this.fillPane();
    if (IS_DESKTOP_CLIENT && !isDavavaGuest()) send('showComposeMessage', { viewName: 'davavahome' });
  }

  /** Tells the user of a failure. What is listed stays. */
  private showFailure(): void {
    if (this.rows || this.view.viewRemoved) return;
    this.stopWaiting();
    this.list.show([], { icon: 'error', title: Locale.S.DavavaNotAvailable });
  }

  private async read(): Promise<Row[]> {
    // Without a server, the stored channels show all the same.
    const [me, meets = []] = await Promise.all([
      DAVAVA.getMe().catch(() => undefined),
      MEET_MODEL.getMeets().catch(() => []),
    ]);
    const all = await DAVAVA.getChannelList();
    if (all.length === 0) send('removeStreamPage');
    const { query, category } = this;
    const channels = all.filter(
      (each) => (!category || each.category === category.id) && (!query || findsChannel(query, each)),
    );
    return [
      ...meets.filter((meet) => category || !query || findsMeeting(query, meet)),
      ...newestFirst(channels, me),
    ];
  }

  private draw(): void {
    if (!this.rows) return;
    const { NoResultsFound, DavavaNoChannels } = Locale.S;
    this.list.show(
      this.rows,
      this.query ? { icon: 'search', title: NoResultsFound } : { icon: 'channels', title: DavavaNoChannels },
    );
    this.actions.update();
    void this.followCategories();
  }

  private async followCategories(): Promise<void> {
    const before = this.categories;
    this.categories = await DAVAVA.getCategoryList().catch(() => before);
    if (before === this.categories) return;
    this.list.redrawCategories();
    this.followName();
  }

  /** Takes over the category's new name: the editor may have lain over this page. */
  private followName(): void {
    const now = this.categories?.find(({ id }) => id === this.category?.id);
    if (!now || now.name === this.category?.name) return;
    this.category = now;
    this.view.header?.sendMessage({ name: 'setTitle', title: now.name });
  }

  /** Gives an empty pane a channel. An open page stays, unless the user has asked for something else. */
  private fillPane(): void {
    const { list, wanted, claimsPane } = this;
    if (!this.isShown || !this.rows || this.editing.isActive) return;
    this.wanted = undefined;
    this.claimsPane = false;
    if (wanted && list.placeToOpen(wanted) >= 0) return list.select(list.placeToOpen(wanted));
    const isFree = hasEmptyPane() && !kivo.app.streamView?.open;
    if (!isFree && !(claimsPane && METRICS.isSplitScreen())) return list.markOpen();
    const place = [list.placeToOpen(DAVAVA.getCurrentChannel()), list.placeToOpen()].find(
      (each) => each >= 0,
    );
    if (place === undefined) send('hideStreamPage');
    else list.select(place);
  }

  private search(query: string): void {
    if (query === this.query) return;
    this.query = query;
    this.editing.cancel();
    void this.load();
  }

  private show(isShown: boolean): void {
    this.isShown = this.claimsPane = isShown;
    if (!isShown) {
      this.editing.cancel();
      return this.actions.hide();
    }
    this.actions.show();
    void this.load();
  }

  private offers(): ContextAction[] {
    if (this.category || !this.list.items.some(isChannel)) return [];
    const disabled = kivo.app.launchedWithoutServer;
    return [{ label: Locale.S.Delete, icon: 'delete', disabled, fn: () => this.editing.enter() }];
  }

  private createChannel(): void {
    if (this.editing.isActive) this.editing.cancel();
    else send('showSubPage', { view: 'davavaCreateChannel' });
  }

  private putFirst(meet: MeetRecord): void {
    const others = this.rows?.filter((row) => isChannel(row) || String(row.meetId) !== String(meet.meetId));
    this.rows = [meet, ...(others ?? [])];
    this.editing.redraw();
  }

  private onMessage(message: Message): void {
    switch (message.name) {
      case DAVAVA.CHANGE_MESSAGE:
        return void this.load();
      case 'zeb-change':
        return message.type === MEET_MODEL.MEET_INVITE ? this.putFirst(message.meet) : void this.load();
      case 'searchAllQuery':
        return this.search(message.query ?? '');
      case 'showHideTab':
        return this.show(message.show);
      case 'categoriesOpen':
        this.editing.cancel();
        this.view.container.inert = true;
        return this.actions.hide();
      case 'categoriesClose':
        this.view.container.inert = false;
        return this.isShown ? this.actions.show() : undefined;
      case 'composeMessage':
        return message.viewName === 'davavahome' && !this.category ? this.createChannel() : undefined;
      case 'displayStream':
      case 'setBackButton':
        return this.fillPane();
      case 'modeChanged':
        this.fillPane();
        return send('noSubPageComplete');
      case 'findElement':
        // Deferred: the list that has this kind of rows answers first.
        if (message.type !== 'stream') return void setTimeout(() => message.defer.resolve(null));
        return message.defer.resolve(this.list.rowAt(this.list.indexOf(message.binderId))?.cont ?? null);
      case 'unload':
        this.stopWaiting();
        return send('setUIFloatRegion', { showing: false });
    }
  }
}
