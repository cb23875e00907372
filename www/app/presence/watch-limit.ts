/** How many people the server tells a client of. It refuses to tell of more. */
export const LIMIT = 300;

/** How many places are freed beyond those that are needed, so that the next people find room. */
const SPARE = 30;

/**
 * Who is no longer watched when there are `excess` people too many. `logins` names those who may go, the one asked for
 * longest ago first. People on the screen stay as far as that is possible: they would show as unknown.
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
