type ValueOf<Table> = Table[keyof Table];

export const CALL_UI_EVENT = 'callUiEvent' as const;
export const VIEW_CHANGED = 'viewChanged' as const;
export const VIEW_UPDATED = 'viewUpdated' as const;
/** In ms: how long a call's screen takes to slide in or out. */
export const ANIMATION_TIME = 900;

export const CALL_VIEW = Object.freeze({
  /** The pages, without a call's screen. */
  MAIN: 'main',
  INCOMING: 'incoming',
  OUTGOING: 'outgoing',
  ACTIVE: 'active',
  /** Only as a request: announces the present view again. */
  CURRENT: 'current',
});
export type ViewRequest = ValueOf<typeof CALL_VIEW>;
export type CallView = Exclude<ViewRequest, 'current'>;

export const CALL_BANNER = Object.freeze({
  NONE: 'noBanner',
  ACTIVE: 'activeBanner',
  SPLITSCREEN: 'splitscreenBanner',
  RETURN: 'returnBanner',
  TAKE: 'takeBanner',
  END: 'endBanner',
  DECLINE: 'declineBanner',
  CONSULT: 'consultBanner',
  ANSWER: 'answerBanner',
});
export type CallBanner = ValueOf<typeof CALL_BANNER>;

/** What the number that the user enters next is for. */
export const PENDING_FEATURE = Object.freeze({
  NONE: 'none',
  CONSULT: 'consult',
  BLIND_TRANSFER: 'blindTransfer',
  DEFLECT: 'deflect',
  DTMF_WAIT: 'dtmfWait',
});
export type PendingFeature = ValueOf<typeof PENDING_FEATURE>;

export const CONSULT_TYPE = Object.freeze({
  TRANSFER: 'transfer',
  BLIND_TRANSFER: 'blindTransfer',
  CONFERENCE: 'conference',
});
export type ConsultType = ValueOf<typeof CONSULT_TYPE>;

/** What an action rejects with when it hasn't been tried at all. */
export const NO_CALL = -1;
export const NOT_ALLOWED = -2;

export const TAG = 'CallUI';
