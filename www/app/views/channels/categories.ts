import { templates } from '../../../templates/templates.g.ts';
import { send, type Message } from '../../core/bus.ts';
import { setClass } from '../../core/dom/elements.ts';
import { handleClick, handleEvent } from '../../core/dom/events.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import type { PartsOf } from '../../core/markup.ts';
import { alt } from '../../core/tracing/usage-metrics.ts';
import { METRICS } from '../../core/view/metrics.ts';
import { ViewUtils } from '../../core/view/view-utils.ts';
import type { JSView } from '../../core/view/view.ts';
import { makeContent } from '../../items/registry.ts';
import { DAVAVA } from '../../meet/channels/index.ts';
import { tellFailure } from '../../meet/channels/notices.ts';
import type { CategoryRecord } from '../../meet/channels/record.ts';
import { isDavavaGuest } from '../../server/user/rights.ts';
import type { ContextAction } from '../../widgets/menus/context-menu.ts';
import { DeleteMode } from '../parts/delete-mode.ts';
import { PageActions } from '../parts/page-actions.ts';
import { RowList } from '../parts/row-list.ts';

/** The drawer at the foot of the channels, which slides up over them. */
export function viewdavavacategories(view: JSView): void {
  LOG.d('App', 'User navigated to Davava Categories view');
  kivo.logCheckpoint(alt.checkpoint.ViewDavavaCategories);
  new Drawer(view);
}

export function showCategory(category: CategoryRecord, el?: HTMLElement): void {
  send('showSubPage', {
    view: 'davavachannels',
    msg: { action: DAVAVA.SHOW_CATEGORY_CHANNELS, category },
    flushSubPageStack: METRICS.isSplitScreen(),
    options: { origin: { el } },
  });
}

class Drawer {
  private readonly view: JSView;
  private readonly frame: PartsOf<typeof templates.davavaCategories>;
  private readonly list: RowList<CategoryRecord>;
  private readonly editing: DeleteMode<CategoryRecord>;
  private readonly actions: PageActions;
  private categories: readonly CategoryRecord[] = [];
  private isOpen = false;

  constructor(view: JSView) {
    this.view = view;
    this.frame = ViewUtils.initElement(view.container, templates.davavaCategories);
    const { bar, title, content } = this.frame;
    title.textContent = Locale.S.DavavaCategories;
    this.list = new RowList<CategoryRecord>(view, content, {
      label: Locale.S.DavavaCategories,
      keyOf: ({ id }) => id,
      makeRow: (category) => makeContent(category, 'CATEGORY', 'CATEGORY', { listType: 'categoryList' }),
      updateRow: (row, category) => row.updateContent(category),
      onSelect: (category, row) => showCategory(category, row.cont),
    });
    this.editing = new DeleteMode<CategoryRecord>(view, this.list, {
      draw: () => this.list.show(this.categories, { icon: 'folder', title: Locale.S.DavavaNoCategories }),
      remove: (categories) => this.remove(categories),
    });
    const actions = () => this.offers();
    const contextActions = () => (this.editing.isActive ? [] : actions());
    this.actions = new PageActions(view, { actions, contextActions, area: content });
    handleClick(bar, () => this.setOpen(!this.isOpen));
    handleEvent(view.container, 'keydown', (event) => this.takeEscape(event));
    view.handleMessage((message) => this.onMessage(message));
    void this.load();
  }

  private async load(force = false): Promise<void> {
    this.categories = await DAVAVA.getCategoryList(force).catch(() => this.categories);
    if (this.view.viewRemoved) return;
    this.editing.redraw();
    this.actions.update();
  }

  private async remove(categories: readonly CategoryRecord[]): Promise<void> {
    this.frame.waiting.hidden = categories.length < this.categories.length;
    await DAVAVA.deleteCategories(categories).catch(tellFailure);
    await this.load(true);
    this.frame.waiting.hidden = true;
  }

  private setOpen(isOpen: boolean): void {
    if (isOpen === this.isOpen) return;
    const { view, frame, actions } = this;
    this.isOpen = isOpen;
    this.editing.cancel();
    setClass(view.container, 'closed', !isOpen);
    frame.bar.ariaExpanded = String(isOpen);
    frame.content.inert = !isOpen;
    // The header's menu goes to the other view: the old owner gives it up first.
    if (!isOpen) actions.hide();
    view.parent?.sendMessage({ name: isOpen ? 'categoriesOpen' : 'categoriesClose' });
    if (isOpen) actions.show();
  }

  private takeEscape(event: KeyboardEvent): void {
    if (event.key !== 'Escape' || event.defaultPrevented || !this.isOpen || this.editing.isActive) return;
    event.preventDefault();
    this.frame.bar.focus({ preventScroll: true });
    this.setOpen(false);
  }

  private offers(): ContextAction[] {
    if (isDavavaGuest()) return [];
    const { DavavaCategoriesNew, DavavaCategoriesManage } = Locale.S;
    const disabled = kivo.app.launchedWithoutServer;
    const create = () =>
      send('showSubPage', { view: 'davavaCreateCategory', msg: { parentView: this.view } });
    const actions: ContextAction[] = [
      { label: DavavaCategoriesNew, icon: 'add', disabled, fn: create },
      { label: DavavaCategoriesManage, icon: 'delete', disabled, fn: () => this.editing.enter() },
    ];
    return this.categories.length > 0 ? actions : actions.slice(0, 1);
  }

  private onMessage(message: Message): void {
    switch (message.name) {
      case 'davava-change':
      case 'newCategory':
        return void this.load();
      case 'showSpinner':
      case 'hideSpinner':
        this.frame.waiting.hidden = message.name === 'hideSpinner';
        return;
      case 'showHideTab':
        if (!message.show) this.setOpen(false);
    }
  }
}
