import { Subject } from 'rxjs';

/** The player that has started last. All others pause, so one clip plays at a time; `undefined` pauses them all. */
export const currentlyPlaying$ = new Subject<HTMLMediaElement | undefined>();
