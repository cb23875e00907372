import * as consult from './control/consult.ts';
import * as dtmf from './control/dtmf.ts';
import * as ending from './control/ending.ts';
import * as handOff from './control/hand-off.ts';
import * as hold from './control/hold.ts';
import * as permissions from './permissions.ts';
import { answerCtiCall, startCtiCall, startCtiCall2 } from './control/starting.ts';
import { handleCallNotification } from './cti/dispatch.ts';
import * as actions from './model/actions.ts';
import {
  getCtiCallCount,
  getEHDUCtiCallCount,
  getPspCallCount,
  getSessionBySessionId,
  getVisibleCtiCallCount,
} from './model/call-list.ts';
import { shouldUseCtiICFeatures } from './model/call-states.ts';
import {
  CALL_ACTION,
  CALL_DIRECTION,
  CALL_EVENT,
  CALL_FEATURES,
  CALL_MODEL_EVENT,
  CALL_PUBLISH_STATE,
  CALL_STATE,
  HOLD_STATE,
} from './model/constants.ts';
import * as life from './model/life.ts';
import { getLogCall, printFeatures } from './model/log-form.ts';
import { getCallByPspCallId, getCallBySessionId, getRelatedCall } from './model/find-call.ts';
import { testMergeCalls } from './model/merge-probe.ts';
import { isNumberMatch } from './model/number-match.ts';
import { deleteCallthroughCallParams, setCallthroughCallParams } from './model/pending-dials.ts';
import { getPendingProperty, removePendingProperty, setPendingProperty } from './model/pending-properties.ts';
import { clearCtiCalls } from './model/removal.ts';
import { calls } from './model/state.ts';
import * as softphone from './softphone/updates.ts';

/** The user's calls, on whichever phone, and what can be done with those that the server controls. */
export const CALLS = Object.assign(calls, {
  CALL_STATE,
  HOLD_STATE,
  CALL_DIRECTION,
  CALL_ACTION,
  CALL_PUBLISH_STATE,
  CALL_FEATURES,
  CALL_EVENT,
  CALL_MODEL_EVENT,

  ...life,
  ...softphone,
  handleCallNotification,
  clearCtiCalls,

  getCallBySessionId,
  getCallBySessionId2: getCallBySessionId,
  getSessionBySessionId,
  getCallByPspCallId,
  getRelatedCall,
  getCtiCallCount,
  getEHDUCtiCallCount,
  getVisibleCtiCallCount,
  getPspCallCount,
  isNumberMatch,

  ...actions,
  startCtiCall,
  startCtiCall2,
  answerCtiCall,
  ...hold,
  ...consult,
  ...handOff,
  ...dtmf,
  ...ending,
  ...permissions,
  shouldUseCtiICFeatures,

  setPendingProperty,
  getPendingProperty,
  removePendingProperty,
  setCallthroughCallParams,
  deleteCallthroughCallParams,

  printFeatures,
  getLogCall,
  testMergeCalls,
});
