import { send } from '../../core/bus.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { stringifyError } from '../../core/utils/records.ts';
import { refusalIn } from '../../server/errors.ts';
import { SERVICES } from '../../server/services/index.ts';
import { autoDismissToast } from '../../widgets/notices/notices.ts';
import type { CallListType } from './entry.ts';
import { leaving, TAG } from './lists.ts';
import { reconcileUntilGone } from './sync.ts';

/** Settles once the lists have followed. The user is told of a failure. */
export async function deleteCallLogs(
  sessionUuids: readonly string[],
  type?: CallListType | null,
): Promise<unknown> {
  const { UnableToRemoveCallLog, UnableToRemoveCallLogs } = Locale.S;
  const text = sessionUuids.length === 1 ? UnableToRemoveCallLog : UnableToRemoveCallLogs;
  for (const each of sessionUuids) leaving.add(each);
  send('callLogsUpdated');
  try {
    const answer = await SERVICES.deleteCallLogs(sessionUuids).catch((error) => report(error, text));
    await reconcileUntilGone(({ sessionUuid }) => sessionUuids.includes(sessionUuid), type);
    return answer;
  } finally {
    for (const each of sessionUuids) leaving.delete(each);
    send('callLogsUpdated');
  }
}

export async function deleteAllCallLogs(): Promise<unknown> {
  const answer = await SERVICES.deleteAllCallLogs().catch((error) =>
    report(error, Locale.S.UnableToRemoveCallLogs),
  );
  await reconcileUntilGone(() => true);
  return answer;
}

function report(error: unknown, text: string): never {
  const refusal = refusalIn(error);
  LOG.e(TAG, `Deleting call logs failed: ${stringifyError(refusal ?? error)}`);
  autoDismissToast(Number(refusal?.code) === 500 ? Locale.S.CallLogServerError : text);
  throw refusal ?? error;
}
