import { filter, merge, map, pairwise, skip, take, takeUntil, type Observable } from 'rxjs';
import { WebsocketState } from '../model/constants.ts';

export type HelperTrouble = 'NetworkHelperNotRunning' | 'NetworkHelperNotInstalled';

const { Connected, Disconnected } = WebsocketState;

/**
 * Concludes from the connection's states what is wrong with the helper. If it has never answered, it is not
 * running after two failed attempts and not installed after four. If it has answered before, it is not running as
 * soon as the connection is lost.
 */
export function helperTroubles(states$: Observable<WebsocketState>): Observable<HelperTrouble> {
  const lossesAfter = (state: WebsocketState, among$ = states$) =>
    among$.pipe(
      pairwise(),
      filter(([before, now]) => before === state && now === Disconnected),
    );
  const stopped$ = lossesAfter(Connected);
  const failedTwice = (among$: Observable<WebsocketState>) =>
    lossesAfter(Disconnected, among$).pipe(take(1), takeUntil(stopped$));
  return merge(
    merge(stopped$, failedTwice(states$)).pipe(map(() => 'NetworkHelperNotRunning' as const)),
    failedTwice(states$.pipe(skip(3))).pipe(map(() => 'NetworkHelperNotInstalled' as const)),
  );
}
