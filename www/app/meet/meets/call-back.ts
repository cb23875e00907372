import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { alt } from '../../core/tracing/usage-metrics.ts';
import { isTrue } from '../../core/utils/records.ts';
import { isOutOfReach } from '../../server/http/probe.ts';
import { showToast } from '../../widgets/dialogs/ok-dialogs.ts';
import { DAVAVASERVICE } from '../service/index.ts';
import { release } from './capture.ts';
import { joinAnswerOf, type MeetRecord } from './record.ts';
import type { MeetBook } from './state.ts';

/**
 * Has the conference call a number. If it won't, the mark for that call is released. `onFailure` gets failed requests,
 * not refusals.
 */
export async function requestCallBack(
  book: MeetBook,
  meet: MeetRecord,
  number: string,
  onFailure: (error: unknown) => never,
): Promise<void> {
  const called = (meet.callbackPrefix ?? '') + number;
  const answer = await DAVAVASERVICE.joinMeet(meet.meetId, called, joinAnswerOf(meet)?.personalId).catch(
    (error: unknown) => {
      // If only the answer got lost, the call still comes.
      if (!isOutOfReach(error)) release(book);
      return onFailure(error);
    },
  );
  const { dialoutInProgress, dialOutFailReason: reason } = Object(answer);
  if (isTrue(dialoutInProgress)) return kivo.logCheckpoint(alt.checkpoint.CallbackCallExecuted);
  release(book);
  const { CallBackFailed, Dravix } = Locale.S;
  showToast(reason ? `${CallBackFailed} (${reason})` : CallBackFailed, Dravix);
  throw new Error(reason ?? 'The call back was refused');
}
