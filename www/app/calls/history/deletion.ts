import { send } from '../../core/bus.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { stringifyError } from '../../core/utils/records.ts';
import { refusalIn } from '../../server/errors.ts';
import { SERVICES } from '../../server/services/index.ts';
import { autoDismissToast } from '../../widgets/notices/notices.ts';
import type { CallListType, CallLogItem } from './entry.ts';
import { allCalls, leaving, TAG } from './lists.ts';
import { reconcileUntilGone } from './sync.ts';

/** Settles once the lists have followed. The user is told of a failure. */
export function deleteCallLogs(
  sessionUuids: readonly string[],
  type?: CallListType | null,
): Promise<unknown> {
  const { UnableToRemoveCallLog, UnableToRemoveCallLogs } = Locale.S;
  const text = sessionUuids.length === 1 ? UnableToRemoveCallLog : UnableToRemoveCallLogs;
  const isDeleted = ({ sessionUuid }: CallLogItem) => sessionUuids.includes(sessionUuid);
  return follow(SERVICES.deleteCallLogs(sessionUuids), isDeleted, text, type);
}

export function deleteAllCallLogs(): Promise<unknown> {
  return follow(SERVICES.deleteAllCallLogs(), () => true, Locale.S.UnableToRemoveCallLogs);
}

async function follow(
  deletion: Promise<unknown>,
  isDeleted: (call: CallLogItem) => boolean,
  failure: string,
  type?: CallListType | null,
): Promise<unknown> {
  const sessionUuids = allCalls()
    .filter(isDeleted)
    .map((call) => call.sessionUuid);
  for (const each of sessionUuids) leaving.add(each);
  send('callLogsUpdated');
  try {
    const answer = await deletion.catch((error) => report(error, failure));
    await reconcileUntilGone(isDeleted, type);
    return answer;
  } finally {
    for (const each of sessionUuids) leaving.delete(each);
    send('callLogsUpdated');
  }
}

function report(error: unknown, text: string): never {
  const refusal = refusalIn(error);
  LOG.e(TAG, `Deleting call logs failed: ${stringifyError(refusal ?? error)}`);
  autoDismissToast(Number(refusal?.code) === 500 ? Locale.S.CallLogServerError : text);
  throw refusal ?? error;
}
