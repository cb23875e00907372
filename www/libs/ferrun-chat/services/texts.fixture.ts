import { en } from '../lang/en.ts';
import { translations } from './texts.ts';

// A test's page has no built files to fetch.
translations.add('en', en);
