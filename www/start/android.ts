import { phoneLayout } from './layout.ts';
import { buildRecord, publish } from './record.ts';

publish(
  buildRecord({
    android: true,
    pspEnabled: true,
    davavaEnabled: true,
    canOverlayUi: true,
    platformCanClearCookies: true,
    os: 'ANDROID',
    metrics: JSON.stringify(phoneLayout),
  }),
);
