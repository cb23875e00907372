import { expect, test } from 'vitest';
import type { Provider } from '../providers/provider.ts';
import { state } from '../state.ts';
import { SavedLocations } from './list.ts';

test('a deletion that fails leaves the list as it is, also while the provider is out of reach', async () => {
  const office = { emergencyLocationId: '1' };
  const provider = { getAllLocations: async () => [office] };
  state.provider = provider as unknown as Provider;
  const saved = new SavedLocations(() => {});
  await saved.updateLocations();

  const deleteLocation = () => Promise.reject(new Error('No answer'));
  Object.assign(provider, { deleteLocation, getAllLocations: deleteLocation });
  await saved.deleteLocation('1');
  expect(saved.all).toEqual([office]);
  expect(state.currentError$.value?.code).toBe('DeleteLocationError');
});
