import type { Deferred } from '../deferred.ts';
import type { Functions } from '../../views/header/header.ts';
import type { PageRequest } from '../../views/main/main-view.ts';
import type { Closing, Removal } from '../../views/main/pages/page-host.ts';
import type { OriginElement } from '../../views/main/pages/origin.ts';
import type { SubPageRequest } from '../../views/main/pages/page-stack.ts';
import type { Bare } from './index.ts';

/** The pages of the main area, what a view hears of its own life, the header, the menu and the search. */
export interface PageMessages {
  // Pages
  showPage: PageRequest;
  showPageComplete: Bare;
  showSubPage: SubPageRequest;
  showSubPageComplete: Bare;
  /** The place beside a list stays empty. */
  noSubPageComplete: Bare;
  removeSubPage: Closing;
  removePageByType: Removal;
  clearPageStack: { includingPhone?: boolean };
  pageReady: { page: string };
  setOriginElement: { element?: OriginElement | null };
  removeActivePageHighlight: Bare;
  closePreferenceWindow: Bare;
  screenTransitionComplete: Bare;

  // To one view, about itself
  load: Bare;
  add: Bare;
  remove: Bare;
  unload: Bare;
  display: Bare;
  onToggleMinimised: Bare;
  topOfPageStack: Bare;
  /** To the page of a tab. */
  showHideTab: { show: boolean; viewName: string };

  // The header
  setTitle: { title: string | undefined };
  setContextMenuFunctions: Functions;
  setBackButton: { force?: boolean };
  setBackBtnCallBack: { callback: (isUser: true) => void };
  showMoreMenu: Bare;

  // The menu
  menuOpening: Bare;
  rebuildMenu: { reason?: 'browserConnected' | 'browserDisconnected' | '' };
  refreshMoreMenu: Bare;
  menuItemsRefresh: Bare;
  /** The numbers behind a menu's entry have changed. */
  updateBadgeCount: { badgeName: string };
  messageBadgeUpdated: Bare;
  missedTabBadgeUpdated: Bare;
  vmTabBadgeUpdated: Bare;

  // The search
  showMobileSearch: Bare;
  hideMobileSearch: Bare;
  searchStatus: { active: boolean };
  setSearch: { query: string; pageName: string };
  endSearch: Bare;
  resetSearch: Bare;
  /** Lists show only what matches the text in the header. */
  searchAllQuery: { query: string | null; reset?: boolean };
  /** Asks the list on the page for a row; null when it has none. */
  findElement: Wanted & { defer: Deferred<HTMLElement | null> };
}

/** Whose row it is. A chat is told by the logins of its people. */
export type Wanted =
  | { type: 'contact'; contact: { id?: string } | null | undefined }
  | { type: 'chat' | 'ferrun-chat'; parts: readonly string[]; groupChat: boolean }
  | { type: 'stream'; binderId: string };
