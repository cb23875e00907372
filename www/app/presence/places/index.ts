import { LOG } from '../../core/log.ts';
import { makeTimeLoggingFunc } from '../../core/tracing/durations.ts';
import { PERSONAL_ID_LIMIT } from './geofences.ts';
import * as locations from './locations.ts';
import * as permission from './permission.ts';

/** The user's statuses by place. The device watches the places and tells the server; the app only keeps the list. */
export const LOCATIONS = {
  PERSONAL_ID_LIMIT,
  ...locations,
  ...permission,
  onStart: makeTimeLoggingFunc(locations.onStart, 'LOCATIONS.onStart()'),

  async startSync(): Promise<void> {
    LOG.i('SYNC', 'locationsModel sync START');
    await locations.fetchCorpLocations();
    LOG.i('SYNC', 'locationsModel sync COMPLETED');
  },
};
