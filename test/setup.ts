// Unit and page tests use the browser's build record, which the page's start script defines.
import '../www/start/browser.ts';
import { vi } from 'vitest';
import { followFocus } from '../www/app/core/input/focus.ts';
import { disableWhatChanges } from './unseen-changes.ts';

/** In ms, as for `expect.poll`. The second that these wait by themselves is too short for a busy machine. */
const PATIENCE = 20_000;
const { waitFor, waitUntil } = vi;
vi.waitFor = (callback, options = PATIENCE) => waitFor(callback, options);
vi.waitUntil = (callback, options = PATIENCE) => waitUntil(callback, options);

if (typeof document !== 'undefined') {
  // Returns the focus when the focused element vanishes, as in the app.
  followFocus();
  disableWhatChanges();
}
