import { CALL_STATE } from '../../../calls/model/constants.ts';
import { inside, KEEP, type Room } from '../../../core/bridge/desktop-shell.ts';
import { TO_WINDOW_RESOLUTION } from '../../../core/bridge/phone-window.ts';

interface FloaterState {
  isOpen: boolean;
  showsIncoming: boolean;
  showsOutgoing: boolean;
}

export type WindowStep =
  | 'closeToast'
  | 'hideWindow'
  | 'closeButtonForRinging'
  | 'hideReturnButton'
  | 'offerApp'
  | 'withdrawApp'
  | 'showIncoming'
  | 'showOutgoing'
  | 'showActiveIfOnline'
  | 'resetFloater';

/** What the host is told about the only call, in this order. */
export function stepsFor(state: number, floater: FloaterState): WindowStep[] {
  switch (state) {
    case CALL_STATE.RINGING:
      if (floater.showsIncoming) return [];
      return [
        'closeToast',
        'hideWindow',
        'closeButtonForRinging',
        'withdrawApp',
        'showIncoming',
        'hideReturnButton',
      ];
    case CALL_STATE.CONNECTING:
      return ['hideWindow', 'withdrawApp', 'closeButtonForRinging'];
    case CALL_STATE.CALLING:
      return floater.showsOutgoing || floater.isOpen ? [] : ['showOutgoing'];
    case CALL_STATE.ACTIVE:
      return ['showActiveIfOnline'];
    case CALL_STATE.IDLE:
    case CALL_STATE.TERMINATING:
    case CALL_STATE.FAILED:
      return [];
    default:
      return floater.isOpen ? ['resetFloater', 'offerApp'] : ['offerApp'];
  }
}

const TWO_ROWS = 144;
const CONFERENCE_HEADER = 71;

export type Bounds = [left: number, top: number, width: number, height: number];

interface Calls {
  count: number;
  isConference: boolean;
  isActive: boolean;
}

/** The window for the calls. For several it grows upward from `top`, by two rows at most. Null leaves it as it is. */
export function midCallBounds({ count, isConference, isActive }: Calls, top: number): Bounds | null {
  const { width, height } = TO_WINDOW_RESOLUTION.toWindowMidCallSize;
  if (count >= 2) return [KEEP, top - TWO_ROWS, width, height + TWO_ROWS];
  if (isConference) return [KEEP, KEEP, width, height + CONFERENCE_HEADER];
  return count === 1 && isActive ? [KEEP, KEEP, width, height] : null;
}

/** Keeps the window on its screen, below whose edge the buttons that answer and end calls would lie. */
export function withinScreen(
  [left, top, width, height]: Bounds,
  { availTop = 0, availHeight }: Pick<Room, 'availTop' | 'availHeight'>,
): Bounds {
  if (top === KEEP && height <= availHeight) return [left, KEEP, width, height];
  // The screen may be lower than the one on which the app was started.
  const [highest, fitting] = inside(top, height, availTop, availHeight);
  return [left, highest, width, fitting];
}
