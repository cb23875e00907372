import { ask, heard, installListener } from '../www/host/app.fixture.ts';
import { installBrowserHost } from '../www/host/index.ts';

// The host alone, as the app's page would have it. The tests speak to it as the app does.
installBrowserHost();
installListener();
Object.assign(globalThis, { ask, heard });
window.addEventListener('load', () =>
  (globalThis as unknown as { Quendar: { onModelLoaded(): void } }).Quendar.onModelLoaded(),
);
