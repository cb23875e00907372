import { expect, test } from 'vitest';
import { connectFloors } from '../../application/floors.ts';
import { SERVICES } from '../../server/services/index.ts';
import { STORAGE } from '../../store/storage.ts';
import { LOCATIONS } from './index.ts';

connectFloors();

test('a place without an id is skipped, and the others are kept', async () => {
  Object.assign(STORAGE, {
    getCorpLocations: async () => ({}),
    getPersonalLocations: async () => ({}),
    getCorpLocEnableList: async () => [],
  });
  const office = { id: '10001', name: 'Office', latitude: 1, longitude: 2 };
  SERVICES.getCorporateLocations = async () => [{ name: 'Nowhere' }, office];
  await LOCATIONS.fetchCorpLocations();
  expect(LOCATIONS.getLocationList().map(({ name }) => name)).toEqual(['Office']);
});
