import { translations } from './texts.ts';

// A test's page has no built files to fetch.
translations.add(
  'en',
  ...Object.values(import.meta.glob('../**/texts.en.json', { eager: true, import: 'default' })),
);
