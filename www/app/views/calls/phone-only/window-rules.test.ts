import { expect, test } from 'vitest';
import { CALL_STATE } from '../../../calls/model/constants.ts';
import { midCallBounds, stepsFor } from './window-rules.ts';

const closed = { isOpen: false, showsIncoming: false, showsOutgoing: false };
const incoming = { ...closed, isOpen: true, showsIncoming: true };

test.each([
  [
    'RINGING',
    closed,
    'closeToast hideWindow closeButtonForRinging withdrawApp showIncoming hideReturnButton',
  ],
  ['RINGING', incoming, ''],
  ['CONNECTING', closed, 'hideWindow withdrawApp closeButtonForRinging'],
  ['CALLING', closed, 'showOutgoing'],
  ['CALLING', incoming, ''],
  ['ACTIVE', incoming, 'showActiveIfOnline'],
  ['FAILED', incoming, ''],
] as const)('a call that is %s, with the floater %o', (state, floater, steps) => {
  expect(stepsFor(CALL_STATE[state], floater).join(' ')).toBe(steps);
});

test.each([
  [1, false, true, [-1, -1, 320, 600]],
  [1, false, false, null],
  [1, true, true, [-1, -1, 320, 671]],
  [2, false, true, [-1, 241, 320, 744]],
  [3, true, false, [-1, 241, 320, 744]],
])('the window of %i calls (conference %s, active %s)', (count, isConference, isActive, bounds) => {
  expect(midCallBounds({ count, isConference, isActive }, 385)).toEqual(bounds);
});
