/** The kinds of meets, and the message of `MEET_MODEL` with its types. */
export const meetConstants = {
  ZEB_MEET: 'ZEB_MEET',
  DAVAVA_MEET: 'DAVAVA_MEET',
  CHANGE: 'zeb-change',
  NEW_MEET: 'zeb-new-meet',
  MEET_INVITE: 'zeb-meet-invite',
  JOINED_MEET: 'zeb-joined-meet',
  LEFT_MEET: 'zeb-meet-left',
  END_MEET: 'zeb-end-meet',
  MEET_DELETED: 'zeb-meet-deleted',
  MEETS_REFRESHED: 'zeb-meets-refreshed',
  PARTICIPANTS_UPDATED: 'zeb-participants-udated',
  MEET_STATUS_CHANGED: 'zeb-meet-status-change',
} as const;

/** The same for `ZEBCREATE_MODEL`. */
export const adhocConstants = {
  ZEB_ADHOCMEET: 'ZEB_ADHOCMEET',
  MAX_MEETING_TITLE_LENGTH: 80,
  ADHOC_CHANGE: 'zebcreate-change',
  ADHOC_NEW_MEET: 'zebcreate-new-meet',
  ADHOC_END_MEET: 'zebcreate-end-meet',
  ADHOC_MEET_INVITE: 'zebcreate-meet-invite',
  ADHOC_PARTICIPANTS_UPDATED: 'zebcreate-participants-udated',
  ADHOC_MEETS_REFRESHED: 'zebcreate-meets-refreshed',
  ADHOC_MEET_STATUS_CHANGED: 'zebcreate-meet-status-change',
  ADHOC_MEET_DELETED: 'zebcreate-meet-deleted',
  ADHOC_JOINED_MEET: 'zebcreate-joined-meet',
  ADHOC_LEFT_MEET: 'zebcreate-meet-left',
} as const;
