import { Subject } from 'rxjs';

/** One clip plays at a time: each player says its message's id here when it starts, and the others pause. */
export const currentlyPlaying$ = new Subject<string>();
