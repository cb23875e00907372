import { desktopLayout } from './layout.ts';
import { buildRecord, publish } from './record.ts';

publish(
  buildRecord({
    win10: true,
    pspEnabled: true,
    davavaEnabled: true,
    os: 'WIN10',
    metrics: JSON.stringify(desktopLayout({ footerH: 43, popupPreferences: false })),
  }),
);
