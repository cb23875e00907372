import { Subject } from 'rxjs';

/** One clip plays at a time: each player tells of itself when it starts, and the others pause. */
export const currentlyPlaying$ = new Subject<HTMLAudioElement>();
