/** The most subscriptions that the server accepts from one client. */
export const LIMIT = 300;

/** Dropped in addition, so that the next subscriptions fit without another clean-up. */
const SPARE = 30;

/**
 * Chooses whom to unsubscribe when there are `excess` people too many. `logins` has the candidates, the oldest
 * subscription first. Visible people come last, as they would show as unknown.
 */
export function whoGivesWay(
  logins: readonly string[],
  excess: number,
  isSeen: (login: string) => boolean,
): string[] {
  const hidden = logins.filter((login) => !isSeen(login)).slice(0, excess + SPARE);
  const seen = logins.filter(isSeen).slice(0, Math.max(0, excess - hidden.length));
  return [...hidden, ...seen];
}
