/*
 * Puts the two elements of the location component on the stage and then loads the script that
 * belongs to them. The indicator gets its host and provider settings as properties, and the token
 * travels separately through the local storage.
 */
import { ce } from '../../../www/app/core/dom/elements.ts';
import { loadScript } from '../../../www/app/core/own-files.ts';
import { lisAccount } from '../../servers/location/lis-account.ts';
import { section } from '../parts.ts';
import type { Entry } from './index.ts';

/**
 * Holds the name of the storage key, not the token: show writes the token under that same key.
 */
const params = {
  url: '/location/lis',
  accessTokenKey: 'lisToken',
  nai: 'ann',
  network_zone_id: lisAccount.zone,
};

/** The location component with a provider that the app never configures. */
export const emergencyLocation: Entry = {
  name: 'location',
  title: 'Emergency location',
  show(stage) {
    const row = section(
      stage,
      'Both elements',
      'With a location information service. Move the computer on /control.',
    );
    localStorage.setItem(params.accessTokenKey, lisAccount.token);
    const indicator = document.createElement('raybaum-indicator');
    row.append(Object.assign(indicator, { host: 'Dravix', config: { type: 'LIS', params } }));
    ce('section', 'gallery-section', '', stage).append(document.createElement('raybaum-location'));
    // Not awaited, so show returns while the script may still be loading.
    void loadScript('libs/raybaum-location/raybaum-location.js');
  },
};
