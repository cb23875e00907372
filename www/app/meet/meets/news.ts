import type { Attendee, MeetRecord } from './record.ts';

/** A meet; one whose record is gone already has only its id. */
type Meet = MeetRecord | { meetId: string };

/** What `MEET_MODEL` tells on the bus. */
export type MeetNews =
  | { type: 'zeb-new-meet' | 'zeb-meet-invite' | 'zeb-joined-meet'; meet: MeetRecord }
  | { type: 'zeb-meet-left' | 'zeb-end-meet'; meet: Meet }
  | { type: 'zeb-meet-status-change' | 'zeb-meet-deleted'; meetId: string }
  | { type: 'zeb-participants-udated'; meetId: string; participants: readonly Attendee[] }
  | { type: 'zeb-meets-refreshed' };

/** The same for `ZEBCREATE_MODEL`. */
export type ConferenceNews =
  | { type: 'zebcreate-new-meet' | 'zebcreate-meet-invite'; meet: MeetRecord }
  | { type: 'zebcreate-end-meet'; meet: Meet }
  | { type: 'zebcreate-meet-status-change'; meetId: string }
  | { type: 'zebcreate-participants-udated'; meetId: string; participants: readonly Attendee[] }
  | { type: 'zebcreate-meets-refreshed' };
