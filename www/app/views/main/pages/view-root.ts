import type { Message } from '../../../core/bus.ts';
import { setClass } from '../../../core/dom/elements.ts';
import { handleEvent } from '../../../core/dom/events.ts';
import { Locale } from '../../../core/locale.ts';
import { LOG } from '../../../core/log.ts';
import { isInputFocused } from '../../../core/dom/page.ts';
import { METRICS } from '../../../core/view/metrics.ts';
import { reportException } from '../../../core/namespace.ts';
import type { View } from '../../../core/view/view.ts';
import { isGuestUser } from '../../../server/user/rights.ts';
import { nameBy } from '../../../widgets/layers.ts';
import { leaveByEscape } from './back.ts';
import type { PageRequest } from '../main-view.ts';
import { hasMeetingApp, openMeetingApp } from '../meeting-app.ts';
import { PageHost, tellPageShown, type HostRecord } from './page-host.ts';
import { fillsPlace, type SubPageRequest } from './page-stack.ts';

/** Hosts a page and its sub-pages in a dialog, as the main view does in the window. */
export class ViewRoot extends PageHost {
  override currentPage: string | undefined = undefined;

  constructor(initMsg: HostRecord, container: HTMLElement, parent: View) {
    super('root', initMsg, container, parent);
    setClass(container, 'page-root', true);
    const dialog = container.closest('dialog');
    if (dialog) nameBy(dialog, this.header.titleElem);
    leaveByEscape(this, container, dialog);
    handleEvent(container, 'keydown', (event) => this.keepForm(event), { signal: this.signal });
    this.onSize();
  }

  /** Keeps the dialog open where Escape is pressed in a field further in: what was typed would go with it. */
  private keepForm(event: KeyboardEvent): void {
    if (event.key === 'Escape' && this.pageStack.length > 0 && isInputFocused(true)) event.preventDefault();
  }

  override onMessage(message: Message): void {
    if (message.name === 'showPage') this.showPage(message);
    else if (message.name === 'showSubPage') this.showSubPage(message);
    else if (message.name === 'removeSubPage') this.removePage(message);
    else if (message.name === 'removePageByType' && !METRICS.STATIC_LAYOUT) this.removePageByType(message);
    else if (message.name === 'clearPageStack' && !this.isAside && !message.appOnly) this.clearPageStack();
    else if (message.name === 'resize') this.onSize(message.fromBanner);
  }

  /** Shows a page that is meant for the dialog. Without a type, it is for the app itself. */
  showPage({ type, pageName, initMsg, title, soft }: PageRequest): void {
    if (!type) return;
    if (['zebcreate', 'conference'].includes(pageName) && hasMeetingApp()) return openMeetingApp();
    if (soft && this.currentPage) return tellPageShown();
    LOG.d('ViewRoot', `show page called for ${pageName}`);
    const name = pageName === 'notifications' && isGuestUser() ? 'davavahome' : pageName;
    this.popPages()
      .then(() => this.openPage(name, initMsg, title))
      .catch(reportException);
  }

  private openPage(name: string, initMsg?: object, title?: string): void {
    this.header.sendMessage({ name: 'setContextMenuFunctions' });
    this.currentPage = name;
    LOG.d('ViewRoot', `Loading subview ${name}`);
    const view = this.makePage(name, initMsg);
    const { Settings, ConferenceAdHoc } = Locale.S;
    const known: Partial<Record<string, string>> = { settings: Settings, zebcreate: ConferenceAdHoc };
    this.header.setTitle(view?.getTitle() || title || known[name] || '', name);
    tellPageShown();
  }

  /** Whether the sub-page belongs here. While the dialog is in front, all that is opened does. */
  protected override takes(request: SubPageRequest): boolean {
    return !this.isAside && !fillsPlace(request);
  }
  protected override offersClearing(): boolean {
    return true;
  }
  protected override isSplit(): boolean {
    return false;
  }

  override onSize(fromBanner = false): void {
    const mode = METRICS.currentMode?.name;
    for (const name of METRICS.modeClasses) setClass(this.container, name, name === mode);
    super.onSize(fromBanner);
  }

  /** Gives the way back to the window again. */
  override onUnload(): void {
    if (this.parent instanceof PageHost) this.parent.setBackAction();
  }
}
