import { expect, test } from 'vitest';
import { toGeofences, type StatusLocation } from './geofences.ts';

const own = { id: 7, name: 'Home', latitude: 45.5, longitude: -73.5, radius: 250, enable: true };
const office = { ...own, id: 10_001, latitude: 45_500_000, longitude: -73_500_000, radius: 500 };

test('a geofence has its fields in the order that devices read', () => {
  expect(JSON.stringify(toGeofences([{ ...own, entryStatus: 3 }]))).toBe(
    '[{"name":"Home","id":7,"corp":false,"latitude":45.5,"longitude":-73.5,"radius":250,"enter":3,"leave":0}]',
  );
});

test.each([
  [office, [{ corp: true, latitude: 45.5, longitude: -73.5, radius: 500 }]],
  [{ ...office, units: 'FEET' }, [{ radius: 152.4 }]],
  [{ ...own, id: 10_000 }, [{ corp: false, latitude: 45.5 }]],
  [{ ...office, radius: 'wide' }, [{ radius: 250 }]],
  [{ ...own, enable: false }, []],
  [{ ...own, latitude: 'north' }, []],
])('%j is watched as %j', (location, fences) => {
  expect(toGeofences([location as StatusLocation])).toMatchObject(fences);
});
