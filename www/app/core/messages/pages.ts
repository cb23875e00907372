import type { Deferred } from '../deferred.ts';
import type { Functions } from '../../views/header/header.ts';
import type { PageWishes } from '../../views/main/main-view.ts';
import type { MainPage } from '../../views/main/pages/pages.ts';
import type { Closing, Removal } from '../../views/main/pages/page-host.ts';
import type { OriginElement } from '../../views/main/pages/origin.ts';
import type { SubPageWishes } from '../../views/main/pages/page-stack.ts';
import type { Page } from '../../application/screens.ts';
import type { Bare } from './index.ts';

/** The pages of the main area, what a view hears of its own life, the header, the menu and the search. */
export interface PageMessages {
  // Pages
  showPage: MainPage & PageWishes;
  /** The page is shown, or was so already. */
  showPageComplete: Bare;
  showSubPage: Page & SubPageWishes;
  showSubPageComplete: Bare;
  removeSubPage: Closing;
  removePageByType: Removal;
  /** `appOnly` leaves the pages of the dialog in front. */
  clearPageStack: { includingPhone?: boolean; appOnly?: boolean };
  /** The page shows its first data. Links that were opened before can now be handled. */
  pageReady: { page: string };
  /** The row from which the page beside the list was opened. */
  setOriginElement: { element?: OriginElement | null };
  removeActivePageHighlight: Bare;
  /** Closes the window in which macOS shows the settings. */
  closePreferenceWindow: Bare;
  screenTransitionComplete: Bare;

  // To one view, about itself
  load: Bare;
  /** The page has finished sliding in. */
  add: Bare;
  /** The page begins to slide out. */
  remove: Bare;
  unload: Bare;
  display: Bare;
  onToggleMinimised: Bare;
  topOfPageStack: Bare;
  /** The row of the open page was pressed again. */
  chosenAgain: Bare;
  /** For the page of a tab. */
  showHideTab: { show: boolean; viewName: string };

  // The header
  setTitle: { title: string | undefined };
  setContextMenuFunctions: Functions;
  setBackButton: { force?: boolean };
  setBackBtnCallBack: { callback: (isUser: true) => void };
  showMoreMenu: Bare;

  // The menu
  menuOpening: Bare;
  /** The pages in the menu have changed: those of the app, or those of the settings. */
  rebuildMenu: { reason?: 'browserConnected' | 'browserDisconnected' | '' };
  refreshMoreMenu: Bare;
  menuItemsRefresh: Bare;
  /** The count behind a menu's entry has changed. */
  updateBadgeCount: { badgeName: string };
  messageBadgeUpdated: Bare;
  missedTabBadgeUpdated: Bare;
  vmTabBadgeUpdated: Bare;

  // The search
  showMobileSearch: Bare;
  hideMobileSearch: Bare;
  searchStatus: { active: boolean };
  /** A link brings a number to search for. */
  setSearch: { query: string; pageName: string };
  endSearch: Bare;
  resetSearch: Bare;
  /** Lists show only what matches the text in the header. */
  searchAllQuery: { query: string | null; reset?: boolean };
  /** Asks the list on the page for the element of a row. The answer is null if it has none. */
  findElement: Wanted & { defer: Deferred<HTMLElement | null> };
}

/** Whose row it is. A chat is found by the logins of its participants. */
export type Wanted =
  | { type: 'contact'; contact: { id?: string } | null | undefined }
  | { type: 'chat' | 'ferrun-chat'; parts: readonly string[]; groupChat: boolean }
  | { type: 'stream'; binderId: string };
