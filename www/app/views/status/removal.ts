import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { format } from '../../core/namespace.ts';
import { SCHEDULES } from '../../presence/schedules.ts';
import { STATUS } from '../../presence/status/index.ts';
import { TAG, type DynamicStatus } from '../../presence/status/record.ts';
import { isSameId } from '../../server/user/numbers/destination-record.ts';
import { showToast } from '../../widgets/dialogs/ok-dialogs.ts';

export const isScheduled = ({ id }: DynamicStatus): boolean =>
  SCHEDULES.heldSchedules().some(({ statusId }) => isSameId(statusId, id));

/** The statuses' names, as in "'A', 'B' and 'C'". */
function namesOf(statuses: readonly DynamicStatus[]): string {
  const names = statuses.map(({ name }) => `'${name}'`);
  const last = names.pop()!;
  return names.length ? format(Locale.S.UserXAndUserY, names.join(', '), last) : last;
}

/** Removes the statuses that nothing needs, and says why the others stay. */
export async function removeStatuses(marked: readonly DynamicStatus[]): Promise<void> {
  const { S } = Locale;
  const scheduled = marked.filter(isScheduled);
  const others = marked.filter((status) => !isScheduled(status));
  const free = others.filter(({ id }) => id !== STATUS.getCurrentStatus()?.id);
  const failed: DynamicStatus[] = [];
  for (const status of free.toReversed())
    await STATUS.removeStatus(status.id!).catch(() => failed.unshift(status));

  const areSeveral = scheduled.length + failed.length > 1;
  const reasons = [
    scheduled.length &&
      format(scheduled.length > 1 ? S.StatusesNotDeleted : S.StatusNotDeleted, namesOf(scheduled)),
    failed.length && format(S.StatusRemovalFailed, namesOf(failed)),
  ].filter(Boolean);
  const title = reasons.length ? (areSeveral ? S.DeleteStatusesError : S.DeleteStatusError) : S.DravixError;
  if (free.length < others.length) {
    LOG.w(TAG, 'The current status cannot be deleted');
    reasons.push(S.CannotDeleteCurrentStatus);
  }
  // All reasons in one toast: a second one would take its place.
  if (reasons.length) showToast(reasons.join('\n'), title);
}
