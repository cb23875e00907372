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
  /** The user's phones have changed, and with them where a status can ring. */
  refreshDestination: Bare;
  /** The numbers that called people may see have changed. */
  updateFlexibleCli: Bare;
  /** The server says whether the calendar sets the status. */
  calSettingsChangeNotif: Bare;
  /** The user has chosen another time format, which the calendar's advisory uses too. */
  calendarSettingsChanged: Bare;

  // Who may see the user's presence
  'whiteList-request-presence': RequestNews;
  refreshWhiteList: Bare;
  /** Whether only chosen people may see the presence. */
  refreshToggle: { value: unknown };
  removeWhiteListMember: { contactLogin: string };
  markWhiteListRequestAsRead: { contactLogin: string | undefined; element?: HTMLElement | null | undefined };

  // Ring groups
  globalTogglePresenceChange: { val: unknown };
  /** The setting for a group, as the server sends it. */
  groupPresenceToggleChange: { groupPresenceChange?: { groupNumber?: unknown; isAvailable?: unknown } };
  groupPresenceUpdated: { groupPresenceUpdated: unknown };

  // Places and schedules
  locChangeNotif: Bare;
  /** The map has to show the new place. */
  LocationCreated: { message: StatusLocation };
  LocationEdited: { message?: StatusLocation };
  /** The place chosen on the map, for the editor of places. */
  locationSelected: { msg: { position: unknown } };
  schedulemodel: { type: 'list' } | { type: 'schedule'; schedule: Schedule };
  scheduleChangeNotif: Bare;
}
