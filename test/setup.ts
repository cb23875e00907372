// Unit and page tests use the browser's build record, which the page's start script defines.
import '../www/start/browser.ts';
import { followFocus } from '../www/app/core/input/focus.ts';
import { disableWhatChanges } from './unseen-changes.ts';

if (typeof document !== 'undefined') {
  // Returns the focus when the focused element vanishes, as in the app.
  followFocus();
  disableWhatChanges();
}
