import { createDiv } from '../../../core/dom/elements.ts';
import { handleEvent } from '../../../core/dom/events.ts';
import { kivo } from '../../../core/kivo.ts';
import { Locale } from '../../../core/locale.ts';
import { LOG } from '../../../core/log.ts';
import { reportException, tryCall } from '../../../core/namespace.ts';
import { alt } from '../../../core/tracing/usage-metrics.ts';
import { METRICS } from '../../../core/view/metrics.ts';
import type { Page } from '../../../application/screens.ts';
import type { JSView, View } from '../../../core/view/view.ts';
import { SETTINGS } from '../../../server/settings/index.ts';
import { leaveForms } from '../../../widgets/dialogs/half-filled.ts';
import { showToast } from '../../../widgets/dialogs/ok-dialogs.ts';
import type { SubPageWishes } from '../../main/pages/page-stack.ts';
import { stdHeader } from '../../header/std-header.ts';
import type { SettingsPage } from './page.ts';
import { SettingsList, type Link } from './row-list.ts';
import type { Row } from './rows.ts';

/** Collects the pages, and broadcasts "addSettingElement" after each time. */
export interface SettingsSource {
  readonly mainPage: SettingsPage;
  refresh(): void;
}

interface SettingsPageRecord {
  source: SettingsSource;
  /** The titles that lead to the page; none for the main page. */
  path: readonly string[];
  /** Runs when the page is left, in place of the page's own function. */
  exitCallback?: () => void;
  /** The screen of the row to open at once. */
  openSetting?: string;
}

let hasToldLoss = false;

/** Tells the user once that their changes are lost with the page, as the disk is full. */
function tellLoss(): void {
  if (!hasToldLoss) showToast(Locale.S.SettingsNotSaved, Locale.S.Error);
  hasToldLoss = true;
}

/** One page of rows. */
export function viewsettingsgeneral(view: JSView, record: SettingsPageRecord): void {
  const { source, path, openSetting } = record;
  LOG.i('App', 'User navigated to Settings general tab');
  kivo.logCheckpoint(alt.checkpoint.ViewGeneralSettings);
  const title = path.at(-1);
  const container = title ? stdHeader(view, { title }).container : view.container;
  const exitCallback = record.exitCallback ?? source.mainPage.find(path)?.exitCallback;
  const rows = () => source.mainPage.find(path)?.rows ?? [];

  const act = (action: () => unknown) => {
    const result = action();
    source.refresh();
    if (result instanceof Promise) void result.catch(reportException).then(() => source.refresh());
    // This save shares the write of what has just changed.
    SETTINGS.save().catch(tellLoss);
  };
  const follow = (link: Link, el?: HTMLElement, autoOpen = false) => {
    const below: Page = { view: 'settingsgeneral', msg: { source, path: [...path, link.label] } };
    const flushSubPageStack = !title && !(link.kind === 'view' && link.keepsStack);
    const show = () =>
      showSubPage(view, link.kind === 'view' ? link.leadsTo : below, {
        flushSubPageStack,
        options: { origin: { el: title ? kivo.app.pages.originEl : el } },
        autoOpen,
      });
    // A window of their own has no pages beside the sections, but perhaps a form below it.
    if (flushSubPageStack && !autoOpen && isInApp(view)) leaveForms(show);
    else show();
  };
  const page = createDiv(container, `settings-page touch-scrolling ${title ? '' : 'settings-sections'}`);
  const list = new SettingsList(page, { act, follow, signal: view.signal });

  const open = (isMeant: (link: Link) => boolean) => {
    const link = rows().filter(isOpenLink).find(isMeant);
    if (link) follow(link, list.elementOf(link), isInApp(view));
    return link !== undefined;
  };
  const fillEmptyPane = () => !title && hasEmptyPane(view) && open(() => true);

  handleEvent(window, 'pagehide', () => list.leave(), { signal: view.signal });
  view.handleMessage(({ name }) => {
    if (name === 'addSettingElement') list.show(rows());
    else if (name === 'modeChanged' || name === 'rebuildMenu') fillEmptyPane();
    else if (name === 'unload') {
      list.leave();
      if (exitCallback) tryCall(exitCallback);
    }
  });
  list.show(rows());
  if (!open((link) => link.kind === 'view' && link.leadsTo.view === openSetting)) fillEmptyPane();
}

/** Opens a page on the stack that the view belongs to: the app's, or that of the Preferences window. */
export function showSubPage(from: View, page: Page, more: SubPageWishes): void {
  from.getContainerView().sendMessage({ name: 'showSubPage', ...page, ...more });
}

function hasEmptyPane(view: View): boolean {
  return METRICS.isSplitScreen() && isInApp(view) && !kivo.app.pages.subPageCount?.();
}

/** Whether the settings lie in the app, and not in a window of their own. */
const isInApp = (view: View): boolean => view.getContainerView().name === 'main';

const isOpenLink = (row: Row): row is Link =>
  (row.kind === 'subPage' || row.kind === 'view') && !row.disabled;
