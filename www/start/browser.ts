import { desktopLayout } from './layout.ts';
import { buildRecord, publish } from './record.ts';

publish(
  buildRecord({
    browser: true,
    davavaEnabled: true,
    os: 'BROWSER',
    metrics: JSON.stringify(desktopLayout({ footerH: 43, popupPreferences: false })),
  }),
);
