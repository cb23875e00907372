import type { InitOf, ScreenName } from '../application/screens.ts';
import { addClass, ce, createDiv, removeClass } from '../core/dom/elements.ts';
import type { GestureEvent } from '../core/input/gestures.ts';
import { badgeText } from '../core/text/badge-text.ts';
import { METRICS } from '../core/view/metrics.ts';
import type { JSView, View } from '../core/view/view.ts';
import { Chooser } from './dialogs/chooser.ts';

/** One tab of a row. */
class Tab<Data = unknown> {
  /** What the tab shows: a text, or something drawn already. */
  readonly name: string | Node;
  readonly data: Data;
  readonly onSelect: ((index: number) => void) | undefined;
  /** The tab's class while it is selected, and while it isn't. */
  readonly className: string;
  readonly defaultClass: string;
  /** A count beside the name, when there is something new. */
  readonly badge = ce('span', 'tab-badge numbers');

  constructor(
    name: string | Node,
    data: Data,
    onSelect?: (index: number) => void,
    className = '',
    defaultClass = '',
  ) {
    this.name = name;
    this.data = data;
    this.onSelect = onSelect;
    this.className = className;
    this.defaultClass = defaultClass;
    this.updateBadgeCount(0);
  }

  updateBadgeCount(count: number): void {
    const text = badgeText(count);
    this.badge.textContent = text ?? '';
    this.badge.hidden = !text;
  }
}

type SelectTab = (index: number, before: number, event?: GestureEvent) => void;

/** A row of tabs of equal width. It appears with `show`. */
export class TabbedHeader<Data = unknown> {
  readonly ul: HTMLElement;
  readonly tabs: Tab<Data>[] = [];
  readonly chooser: Chooser<Tab<Data>>;
  currentTab = -1;
  private readonly onSelectFunc: SelectTab | undefined;

  constructor(container: Node, onSelect?: SelectTab) {
    this.onSelectFunc = onSelect;
    this.ul = ce('ul', 'tabList', '', container);
    this.ul.role = 'tablist';
    this.chooser = new Chooser(this.ul);
    this.chooser.itemRenderFunc = (row, tab) => {
      row.style.width = `${100 / this.tabs.length}%`;
      addClass(row, tab.defaultClass);
      createDiv(row, 'tab-name').append(tab.name);
      row.append(tab.badge);
    };
    this.chooser.selectHandler = (index, _row, event) => this.onTab(index, event);
  }

  addTab(
    name: string | Node,
    data?: Data,
    onSelect?: (index: number) => void,
    className?: string,
    defaultClass?: string,
  ): void {
    this.tabs.push(new Tab(name, data as Data, onSelect, className, defaultClass));
  }

  /** Draws the tabs, and selects one of them. */
  show(index?: number): void {
    this.chooser.list = this.tabs;
    this.chooser.fill('tabListItem width-constrained-1-h');
    if (index !== undefined) this.chooser.index = index;
  }

  private onTab(index: number, event?: GestureEvent): void {
    const before = this.currentTab;
    this.currentTab = index;
    this.onSelectFunc?.(index, before, event);
    const selected = this.tabs[index];
    selected?.onSelect?.(index);
    if (!selected?.className) return;
    for (const [at, tab] of this.tabs.entries()) {
      const row = this.chooser.elements[at];
      removeClass(row, tab === selected ? tab.defaultClass : tab.className);
      addClass(row, tab === selected ? tab.className : tab.defaultClass);
    }
  }

  updateBadgeCount(index: number, count: number): void {
    this.tabs[index]?.updateBadgeCount(count);
  }
}

/** The content that belongs to a tab. */
interface TabArea {
  div: HTMLElement;
  showFunc: ((show: boolean, viewName?: string) => void) | undefined;
  viewName?: string;
  view?: JSView;
}

/** Tabs, and under them the content of the selected one. It appears with `tabs.show`. */
export class TabbedPage {
  readonly outer: HTMLElement;
  readonly tabs: TabbedHeader<TabArea>;
  readonly main: HTMLElement;

  constructor(container: Node, changeFunc?: (index: number, before: number) => void) {
    this.outer = createDiv(container, 'tabs-header');
    this.tabs = new TabbedHeader(this.outer, (index, before) => {
      changeFunc?.(index, before);
      this.selectionChanged(index, before);
    });
    this.main = createDiv(container, 'tabs-content');
  }

  private selectionChanged(index: number, before: number): void {
    for (const [at, isShown] of [
      [before, false],
      [index, true],
    ] as const) {
      const area = this.tabs.tabs[at]?.data;
      if (!area) continue;
      area.div.hidden = !isShown;
      area.showFunc?.(isShown, area.viewName);
    }
  }

  private addArea(className: string, name: string): HTMLElement {
    const div = createDiv(this.main, className);
    div.role = 'tabpanel';
    div.ariaLabel = name;
    div.hidden = true;
    return div;
  }

  addTab(name: string, showFunc?: (show: boolean) => void): HTMLElement {
    const div = this.addArea('tab', name);
    this.tabs.addTab(name, { div, showFunc });
    return div;
  }

  /** Loads a page behind the tab. It hears of its showing and hiding as `showHideTab`. */
  addSubView<Name extends ScreenName>(
    parentView: View,
    name: string,
    viewName: Name,
    initMsg: InitOf<Name>,
    showFunc?: (show: boolean, viewName?: string) => void,
  ): JSView {
    const div = this.addArea('subview-tab', name);
    const view = parentView.loadSubView(viewName, initMsg, div);
    const onShow = (show: boolean) => {
      // Closes a phone's soft keyboard.
      if (!METRICS.STATIC_LAYOUT && document.activeElement instanceof HTMLElement)
        document.activeElement.blur();
      view.sendMessage({ name: 'showHideTab', show, viewName });
      showFunc?.(show, viewName);
    };
    this.tabs.addTab(name, { div, showFunc: onShow, viewName, view });
    return view;
  }
}
