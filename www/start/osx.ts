import { desktopLayout } from './layout.ts';
import { buildRecord, publish } from './record.ts';

publish(
  buildRecord({
    osx: true,
    pspEnabled: true,
    davavaEnabled: true,
    os: 'OSX',
    metrics: JSON.stringify(desktopLayout({ footerH: 53, popupPreferences: true })),
  }),
);
