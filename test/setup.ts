// Unit and page tests see the browser's build record, as the page's start script defines it.
import '../www/start/browser.ts';
