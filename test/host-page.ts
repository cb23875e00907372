import { ask, heard, installListener } from '../www/host/app.fixture.ts';
import { installBrowserHost } from '../www/host/index.ts';

// The host without the app. The tests use it in the same way as the app.
installBrowserHost();
installListener();
Object.assign(globalThis, { ask, heard });
window.addEventListener('load', () =>
  (globalThis as unknown as { Quendar: { onModelLoaded(): void } }).Quendar.onModelLoaded(),
);
