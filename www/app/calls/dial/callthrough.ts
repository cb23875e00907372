import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale, type TextKey } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { slots } from '../../core/slots.ts';
import { alt } from '../../core/tracing/usage-metrics.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import type { Destination } from '../../server/user/numbers/destination-record.ts';
import { USER } from '../../server/user/index.ts';
import { DialogUtils } from '../../widgets/dialogs/dialog-utils.ts';
import { dialStringForLog } from '../../core/text/dialled.ts';
import { deleteCallthroughCallParams } from '../model/pending-dials.ts';
import { CALL_UI } from '../ui/index.ts';
import { getCLINumber } from './caller-line.ts';
import * as selection from './callthrough-selection.ts';
import { cancelCallthroughCall, makeCallthroughCall } from './callthrough-wait.ts';

const TAG = 'Callthrough';

export interface CallthroughRequest {
  requestId: number;
  callingNumber: string;
  destinationNumber: string;
  requestTimeoutInSeconds: number;
  cliNumber?: string;
}

interface Answer {
  requestId?: number | string | null;
  dialInNumber?: string;
  callState?: string;
  description?: string;
}

/**
 * Texts that the server sends: for its own errors, compared in lower case, and for why a number wasn't reached,
 * compared exactly.
 */
const serverTexts = new Map<string, TextKey>([
  ['server internal error, contact system administrator', 'CallthroughServerErrorServerInternalError'],
  ['configuration error, contact system administrator', 'CallthroughServerErrorConfigurationError'],
  ['request timed out, contact system administrator', 'CallthroughServerErrorRequestTimedOut'],
  ['network error, contact system administrator', 'CallthroughServerErrorNetworkError'],
  ['no call numbers configured', 'CallthroughServerErrorNoAccessNumber'],
]);
const causeTexts = new Map<string, TextKey>([
  ['No Such Number', 'PSPCallUnknown'],
  ['Network Not Obtainable', 'PSPCallUnknown'],
  ['Destination Busy', 'PSPCallBusy'],
  ['Destination Do Not Disturb', 'PSPCallBusy'],
  ['Network Busy', 'PSPCallBusy'],
  ['Destination Unavailable', 'PSPCallBusy'],
]);

/** Pending requests, by id. */
const requests = new Map<number, CallthroughRequest>();
let latestId = -1;
/** Whether the latest request still waits for its number to dial in. */
let awaitsDialIn = false;
/** The latest request that was dropped. Nobody has to hear that it fails. */
let droppedId: number | undefined;

/** Calls from a mobile by way of the office: the server names a number, and the phone's own dialler calls that. */
export const CALLTHROUGH_HANDLER = {
  ...selection,
  generateCallthroughRequest,
  handleCallthroughSuccess,
  handleCallthroughFailure,
  handleCallthroughProgess,
};

/** The request that the server is to be sent. Null when the user's mobile number isn't known. */
function generateCallthroughRequest(
  destinationNumber: string,
  dialable: Destination,
): CallthroughRequest | null {
  LOG.i(TAG, `Generate Callthroughrequest for ${dialStringForLog(destinationNumber)}`);
  const is7710 = USER.account.pbxType === 'VORLUND_7710';
  const isHotDesk = is7710 && !USER.isBasicUser() && SETTINGS.getAdminSettings().enableCallThrough;
  const callingNumber = isHotDesk ? dialable.number : SETTINGS.get('selectedCallthrough.mobileNumber');
  if (!callingNumber) {
    LOG.e(TAG, 'GSM number not set');
    return null;
  }
  const cliNumber = is7710 && getCLINumber();
  const request: CallthroughRequest = {
    requestId: ++latestId,
    callingNumber,
    destinationNumber,
    requestTimeoutInSeconds: 30,
    ...(cliNumber && { cliNumber }),
  };
  requests.set(latestId, request);
  awaitsDialIn = true;
  LOG.i(TAG, `Generated message: request ${latestId}`);
  return request;
}

const idOf = ({ requestId }: Answer): number => Number(requestId ?? latestId);

/** Call this when the user has another call. The phone then no longer dials in. */
export function dropCallthrough(): void {
  if (!awaitsDialIn) return;
  droppedId = latestId;
  giveUp({});
}

/** Dials in. A stale answer is ignored: it would call the person of an earlier request. */
function handleCallthroughSuccess(answer: Answer = {}): void {
  LOG.i(TAG, `Success: ${LOG.stringifyRedacted(answer)}`);
  if (!answer.dialInNumber || !awaitsDialIn || idOf(answer) !== latestId) return;
  awaitsDialIn = false;
  makeCallthroughCall(String(answer.dialInNumber));
}

function handleCallthroughFailure(answer: Answer = {}): void {
  LOG.e(TAG, `Failure:  ${LOG.stringifyRedacted(answer)}`);
  if (idOf(answer) === droppedId) return;
  giveUp(answer);
  DialogUtils.showToast(textOf(answer), `${Locale.S.CallError}: ${Locale.S.Callthrough}`);
}

function handleCallthroughProgess(answer: Answer = {}): void {
  LOG.i(TAG, `Progress: ${LOG.stringifyRedacted(answer)}`);
  if (answer.callState === 'COMPLETED') {
    kivo.logCheckpoint(alt.checkpoint.CallThroughExecuted);
    finish(answer);
  } else if (answer.callState === 'FAILED' && idOf(answer) !== droppedId) {
    CALL_UI.showCallthroughCallFailed(textOf(answer), giveUp(answer));
    if (build.android) slots.PLATFORM_PLUGIN?.sendToForeground();
  }
}

/** The end of an earlier request leaves the latest one waiting. */
function finish(answer: Answer): void {
  requests.delete(idOf(answer));
  if (idOf(answer) !== latestId) return;
  awaitsDialIn = false;
  cancelCallthroughCall();
}

/** Drops a request. Returns the number that it was for, if the request is known. */
function giveUp(answer: Answer): string | undefined {
  const number = requests.get(idOf(answer))?.destinationNumber;
  if (number) deleteCallthroughCallParams(number);
  finish(answer);
  return number;
}

function textOf({ description }: Answer): string {
  if (!description || typeof description !== 'string') return Locale.S.UnknownFail;
  const key = serverTexts.get(description.toLowerCase()) ?? causeTexts.get(description);
  return key ? Locale.S[key] : description;
}
