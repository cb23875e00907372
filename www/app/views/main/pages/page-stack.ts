import { build } from '../../../core/build.ts';
import { METRICS } from '../../../core/view/metrics.ts';
import { SubViewName, type PageRecord, type PageRequest } from '../../../core/view/view-factory.ts';
import type { View } from '../../../core/view/view.ts';
import type { OriginElement } from './origin.ts';
import type { PageTransition } from './page-transition.ts';

export interface SubPageOptions {
  /** Whether the page slides in. By default it does, unless it fills an empty place beside the list. */
  transition?: boolean;
  /** Reaches the page in its record. */
  payload?: { content?: unknown } | undefined;
  /** The row from which the page is opened. */
  origin?: { el?: OriginElement | null };
  /** The call and meeting screens stay as they are. */
  autoOpen?: boolean;
  keepSearchAllOpen?: boolean;
  keepKeyboardOpen?: boolean;
  /** Another row stays marked as the page's origin. */
  maintainOriginHighlighting?: boolean;
}

/** How a sub-page comes. */
export interface SubPageWishes {
  options?: SubPageOptions;
  /** The page comes in place of all others. */
  flushSubPageStack?: boolean;
  /** Receives the page's view. */
  result?: { view?: View };
  autoOpen?: boolean;
}

/** Asks for a sub-page. Its record stands in `msg`; a host's may be the message itself. */
export interface SubPageRequest extends PageRequest, SubPageWishes {}

/** Whether a page that nobody has asked for fills an empty place beside the app's page. A dialog has no such place. */
export const fillsPlace = ({ autoOpen, options }: SubPageRequest): boolean =>
  Boolean(autoOpen || options?.autoOpen);

/** The record with which the page is made. */
export const recordOf = (request: SubPageRequest): PageRecord => request.msg ?? request;

export interface PageStackEntry {
  readonly page: HTMLElement;
  readonly subView: View;
  readonly msg: PageRecord;
  readonly options: SubPageOptions;
  transition: PageTransition;
  /** Set when the page goes in a moment. It is no step of the way back any more. */
  removePending?: boolean;
}

/** Pages of which there is only one on top: a second one takes the place of the first. */
const single = ['statuses', 'phonekeypad'];

export function replacesTop(request: SubPageRequest, top: PageStackEntry | undefined): boolean {
  return top !== undefined && top.subView.name === request.view && single.includes(request.view);
}

/** Whether a page slides in. An empty place beside the list is filled at once. */
export function slidesIn(name: string, { transition }: SubPageOptions, isFirst: boolean): boolean {
  if (build.android && name === SubViewName.FerrunChat) return false;
  return transition ?? !(isFirst && METRICS.isSplitScreen());
}

/** Whether a page leaves the mark in the list where it is, as those do that open from within another. */
export function keepsOrigin(request: SubPageRequest): boolean {
  const { view, options } = request;
  if (options?.maintainOriginHighlighting) return true;
  if (options?.origin?.el) return false;
  return (
    view === 'davavazebmeet' ||
    (view === SubViewName.DavavaCreateChannel && Boolean(recordOf(request).channel))
  );
}
