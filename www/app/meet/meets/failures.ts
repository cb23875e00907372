import { Locale } from '../../core/locale.ts';
import { showToast } from '../../widgets/dialogs/ok-dialogs.ts';
import { failureOf, isTold } from '../service/bridged.ts';

/** Whether a request has failed because its meet no longer exists. */
export function isGone(error: unknown): boolean {
  return failureOf(error).status === 404 || says(error, 500, 'resource not found');
}

export function says(error: unknown, status: number, message: string): boolean {
  const failure = failureOf(error);
  return failure.status === status && failure.message.trim().toLowerCase() === message;
}

export function tellServerError(error?: unknown): void {
  if (!isTold(error)) showToast(Locale.S.MeetingServerErrorForUser, Locale.S.MeetingNotice);
}
