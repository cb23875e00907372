import { Subject } from 'rxjs';

/** One clip plays at a time: each player tells of itself when it starts, and the others pause. Nothing pauses them all. */
export const currentlyPlaying$ = new Subject<HTMLMediaElement | undefined>();
