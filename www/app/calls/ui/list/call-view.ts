import { CALL_BANNER, CALL_VIEW, type CallBanner, type CallView } from '../constants.ts';
import type { Features } from './features.ts';
import { hasEnded, isDialling, isRinging } from './primary.ts';

/** What the user sees, and what the calls asked for last: the user may leave a running call's screen. */
export interface Views {
  readonly user: CallView;
  readonly program: CallView;
}

const { MAIN, INCOMING, OUTGOING, ACTIVE } = CALL_VIEW;

const isBeingSetUp = (view: CallView) => view === INCOMING || view === OUTGOING;

/** A call that was running already doesn't fetch the user back from the pages. */
export function viewsByProgram(views: Views, wanted: CallView, hasCall: boolean): Views {
  if (wanted !== MAIN && !hasCall) return views;
  if (wanted === ACTIVE && views.program === ACTIVE) return views;
  return { user: wanted, program: wanted };
}

/** The views after the user has asked for one. A call that rings or is being dialled keeps its screen. */
export function viewsByUser(views: Views, wanted: CallView, hasCall: boolean): Views {
  const { program } = views;
  if (wanted === MAIN) return isBeingSetUp(program) ? views : { program, user: MAIN };
  if (wanted !== ACTIVE || !hasCall) return views;
  return { program, user: isBeingSetUp(program) && views.user !== program ? program : ACTIVE };
}

/** The view that a primary call belongs in; none for one that is on its way out. */
export function viewFor(
  primary: { state: number },
  { isTalking, isDesktop }: { isTalking: boolean; isDesktop: boolean },
): CallView | undefined {
  if (isDialling(primary)) return isTalking ? ACTIVE : OUTGOING;
  if (isRinging(primary)) return isTalking && isDesktop ? ACTIVE : INCOMING;
  return hasEnded(primary) ? undefined : ACTIVE;
}

export interface Bannered extends Partial<Features> {
  readonly callV2: { readonly ctiCallId: string; readonly isACDCall: boolean };
}

/** Where there are no call screens to return to, the banner offers the one thing that can be done. */
export function bannerFor(view: CallView, primary: Bannered | null, hasCallViews: boolean): CallBanner {
  if (view === ACTIVE) return CALL_BANNER.ACTIVE;
  if (view !== MAIN || !primary) return CALL_BANNER.NONE;
  const { ctiCallId, isACDCall } = primary.callV2;
  if (hasCallViews) return CALL_BANNER.RETURN;
  if (primary.fTake) return CALL_BANNER.TAKE;
  if (primary.fTerminate || primary.fCancel) return CALL_BANNER.END;
  if (primary.fDecline && ctiCallId) return CALL_BANNER.DECLINE;
  return primary.fAnswer && isACDCall && ctiCallId ? CALL_BANNER.ANSWER : CALL_BANNER.NONE;
}
