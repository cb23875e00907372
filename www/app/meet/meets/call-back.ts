import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { alt } from '../../core/tracing/usage-metrics.ts';
import { isTrue } from '../../core/utils/records.ts';
import { showToast } from '../../widgets/dialogs/ok-dialogs.ts';
import { DAVAVASERVICE } from '../service/index.ts';
import { joinAnswerOf, type MeetRecord } from './record.ts';

/** Has the conference call a number. `onFailure` hears of a request that fails, not of a refusal. */
export async function requestCallBack(
  meet: MeetRecord,
  number: string,
  onFailure: (error: unknown) => never,
): Promise<void> {
  const called = (meet.callbackPrefix ?? '') + number;
  const answer = await DAVAVASERVICE.joinMeet(meet.meetId, called, joinAnswerOf(meet)?.personalId).catch(
    onFailure,
  );
  const { dialoutInProgress, dialOutFailReason: reason } = Object(answer);
  if (isTrue(dialoutInProgress)) return kivo.logCheckpoint(alt.checkpoint.CallbackCallExecuted);
  const { CallBackFailed, Dravix } = Locale.S;
  showToast(reason ? `${CallBackFailed} (${reason})` : CallBackFailed, Dravix);
  throw new Error(reason ?? 'The call back was refused');
}
