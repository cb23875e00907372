import type { RequestNews } from '../../presence/allowed/inbox.ts';
import type { PresenceRecord } from '../../presence/record.ts';
import type { Schedule } from '../../presence/schedules.ts';
import type { StatusLocation } from '../../presence/places/geofences.ts';
import type { Bare } from './index.ts';

/** The user's status and presence, ring groups, places and schedules. */
export interface StatusMessages {
  userPresenceChanged: { presence: PresenceRecord };
  refreshStatus: Bare;
  updateStatusList: Bare;
  /** The user's phones are others, and with them where a status can ring. */
  refreshDestination: Bare;
  /** The numbers that callees may see are others. */
  updateFlexibleCli: Bare;
  /** The server says that the calendar sets the status, or no longer. */
  calSettingsChangeNotif: Bare;
  /** The user has chosen another time format, which the calendar's advisory follows. */
  calendarSettingsChanged: Bare;

  // Who may see the user's presence
  'whiteList-request-presence': RequestNews;
  refreshWhiteList: Bare;
  /** Whether only chosen people see the presence. */
  refreshToggle: { value: unknown };
  removeWhiteListMember: { contactLogin: string };
  markWhiteListRequestAsRead: { contactLogin: string | undefined; element?: HTMLElement | null | undefined };

  // Ring groups
  globalTogglePresenceChange: { val: unknown };
  /** As the server says it. */
  groupPresenceToggleChange: { groupPresenceChange?: { groupNumber?: unknown; isAvailable?: unknown } };
  groupPresenceUpdated: { groupPresenceUpdated: unknown };

  // Places and schedules
  locChangeNotif: Bare;
  /** The map shows the new place. */
  LocationCreated: { message: StatusLocation };
  LocationEdited: { message?: StatusLocation };
  /** The map’s answer to the editor of a place. */
  locationSelected: { msg: { position: unknown } };
  schedulemodel: { type: 'list' } | { type: 'schedule'; schedule: Schedule };
  scheduleChangeNotif: Bare;
}
