// Unit and page tests see the browser's build record, as the page's start script defines it.
import '../www/start/browser.ts';
import { followFocus } from '../www/app/core/input/focus.ts';

// In a page, the focus finds its way back as it does in the app.
if (typeof document !== 'undefined') followFocus();
