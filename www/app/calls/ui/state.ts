import type { CallV2 } from '../model/call.ts';
import type {
  CALL_UI_EVENT,
  CallBanner,
  CallView,
  ConsultType,
  PendingFeature,
  VIEW_CHANGED,
  VIEW_UPDATED,
} from './constants.ts';
import type { Views } from './list/call-view.ts';
import type { CallUiEntry } from './list/entry.ts';

/** All that the call screens know. */
export interface CallUiEvent {
  name: typeof CALL_UI_EVENT;
  type: typeof VIEW_CHANGED | typeof VIEW_UPDATED;
  view: CallView;
  banner: CallBanner;
  /** The banner is another one, or what it is about has changed. */
  bannerChanged: boolean;
  pendingFeature: PendingFeature;
  /** The user has asked for the view on a banner. */
  wasBanner?: boolean | undefined;
  nrCalls: number;
  /** The list itself: by the time the message arrives, it may have changed again. */
  calls: readonly CallUiEntry[];
  primaryCall: CallUiEntry | null;
  isIdle: boolean;
}

export const ui = {
  /** The oldest first. */
  entries: [] as CallUiEntry[],
  /** The call in front. */
  primary: null as CallUiEntry | null,
  views: { user: 'main', program: 'main' } as Views,
  currentView: undefined as CallView | undefined,
  currentBanner: undefined as CallBanner | undefined,
  lastUIMsg: null as CallUiEvent | null,
  /** The phone that a call was last handed to. */
  handOffLabel: '',
};

/** The one call that waits for a number. */
export const pending = {
  call: null as CallV2 | null,
  feature: 'none' as PendingFeature,
  consultType: null as ConsultType | null,
};
