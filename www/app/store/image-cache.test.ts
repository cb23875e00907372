import { expect, test } from 'vitest';
import { useDatastore, type DataStore } from './datastore.ts';
import { IMAGE_CACHE, typeByName } from './image-cache.ts';

test('pictures of earlier versions are found under the same keys', async () => {
  const key = 'a44928fbe37024fc759bc14b36f00279';
  const stored = async (hash: string) => (hash === key ? { dataUrl: 'data:,', lastSaveTime: 1 } : null);
  useDatastore({ getCachedImage: stored } as unknown as DataStore);
  expect(await IMAGE_CACHE.getCachedImage('https://127.0.0.1/kvt/fs/contact/k1/image')).toBe('data:,');
  expect(await IMAGE_CACHE.getCachedImage('https://127.0.0.1/kvt/fs/contact/k2/image')).toBe('');
});

test.each([
  ['https://uc.test/a/photo.JPG?x=1.gif', 'image/jpeg'],
  ['https://uc.test/a.b/pic.png#x', 'image/png'],
  ['https://uc.test/kvt/fs/contact/k1/image', 'image/jpeg'],
])('%s names a picture of type %s', (address, type) => {
  expect(typeByName(address)).toBe(type);
});
